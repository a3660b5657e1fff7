#pragma once

#include "platform/descriptor.h"

#include <cstdint>
#include <span>

namespace platform {

// Where a thread sleeps until a descriptor can be read, another thread wakes it, or the time has come.
class Poller {
public:
    static constexpr int64_t never = INT64_MAX;

    Poller();

    // From any thread. Counts for the next Wait() when nobody waits now.
    void Wake();

    // The time is one of steady_us(). Negative descriptors are skipped.
    void Wait(std::span<const int> descriptors, int64_t until_us);

private:
    Descriptor wake_;
};

}
