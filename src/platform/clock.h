#pragma once

#include <cstdint>
#include <string>

namespace platform {

// The wall clock in microseconds since 1 January 1601 UTC: for dates and seeds.
int64_t now_us();

// The same for a time that the file system gives, in nanoseconds since 1970.
int64_t file_time_us(int64_t ns);

// Such a time on the user's clock: "2014-11-16 10:00:00".
std::string local_time_text(int64_t us);

// A clock that never jumps: for timers and waits. Only differences mean something.
int64_t steady_us();

// The time-out that `poll` takes to wait until that time of the steady clock: milliseconds, rounded up, or -1
// for INT64_MAX, which means never.
int poll_timeout_until(int64_t deadline_us);

}
