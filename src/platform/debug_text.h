#pragma once

#include <string_view>

namespace platform {

// Whether anybody reads debug texts: the environment has QUORVANE_DEBUG. Ask before making a costly one.
bool wants_debug_text();

// A line for developers, on standard error. Dropped unless it is wanted.
void debug_text(std::string_view line);

}
