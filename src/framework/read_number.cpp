#include "framework/read_number.h"

#include <algorithm>
#include <charconv>
#include <cmath>

std::optional<float> read_number(std::string_view typed)
{
    typed.remove_prefix(std::min(typed.find_first_not_of(" \t\n\v\f\r"), typed.size()));
    if (typed.starts_with('+') && !typed.starts_with("+-"))
        typed.remove_prefix(1);
    float value = 0;
    const std::from_chars_result read = std::from_chars(typed.data(), typed.data() + typed.size(), value);
    return read.ec == std::errc() && std::isfinite(value) ? std::optional(value) : std::nullopt;
}
