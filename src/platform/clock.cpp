#include "platform/clock.h"

#include <chrono>

namespace platform {

int64_t now_us()
{
    using namespace std::chrono;
    constexpr microseconds from_1601_to_1970 = seconds(11'644'473'600);
    return (duration_cast<microseconds>(system_clock::now().time_since_epoch()) + from_1601_to_1970).count();
}

int64_t steady_us()
{
    using namespace std::chrono;
    return duration_cast<microseconds>(steady_clock::now().time_since_epoch()).count();
}

}
