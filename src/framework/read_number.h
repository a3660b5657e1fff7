#pragma once

#include <optional>
#include <string_view>

// The number that a typed text begins with, after blanks, with a decimal point in every locale. What follows
// it is ignored. Nothing when there is no number, or when it is no finite float.
std::optional<float> read_number(std::string_view typed);
