#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

// The bytes of a file that the build has put into the program, such as "Roboto-Bold.ttf" or "play.svg".
// They stay in memory. Empty for an unknown name.
std::span<const uint8_t> embedded_file(std::string_view name);

// The table that the build writes.
struct EmbeddedFile {
    std::string_view name;
    const uint8_t* begin;
    const uint8_t* end;
};
extern const EmbeddedFile embedded_files[];
extern const size_t embedded_file_count;
