#pragma once

#include <cstdint>
#include <span>
#include <string_view>

// The bytes of a file that the build has put into the program, such as "Roboto-Bold.ttf" or "play.svg".
// They stay in memory. Empty for an unknown name.
std::span<const uint8_t> embedded_file(std::string_view name);
