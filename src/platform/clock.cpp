#include "platform/clock.h"

#include <algorithm>
#include <chrono>
#include <climits>
#include <ctime>

namespace platform {

using namespace std::chrono_literals;

constexpr std::chrono::microseconds from_1601_to_1970 = 11'644'473'600s;

int64_t now_us()
{
    using namespace std::chrono;
    return (duration_cast<microseconds>(system_clock::now().time_since_epoch()) + from_1601_to_1970).count();
}

int64_t file_time_us(int64_t ns)
{
    return ns / 1000 + from_1601_to_1970.count();
}

std::string local_time_text(int64_t us)
{
    std::time_t seconds = (us - from_1601_to_1970.count()) / 1'000'000;
    std::tm local{};
    localtime_r(&seconds, &local);
    char text[32];
    return {text, std::strftime(text, sizeof(text), "%Y-%m-%d %H:%M:%S", &local)};
}

int64_t steady_us()
{
    using namespace std::chrono;
    return duration_cast<microseconds>(steady_clock::now().time_since_epoch()).count();
}

int poll_timeout_until(int64_t deadline_us)
{
    if (deadline_us == INT64_MAX)
        return -1;
    int64_t left_ms = (std::max<int64_t>(deadline_us - steady_us(), 0) + 999) / 1000;
    return static_cast<int>(std::min<int64_t>(left_ms, INT_MAX));
}

}
