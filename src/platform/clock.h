#pragma once

#include <cstdint>

namespace platform {

// The wall clock in microseconds since 1 January 1601 UTC: for dates and seeds.
int64_t now_us();

// A clock that never jumps: for timers and waits. Only differences mean something.
int64_t steady_us();

}
