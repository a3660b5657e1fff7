#pragma once

// One of 0 to 9, in every locale.
constexpr bool is_digit(char character)
{
    return character >= '0' && character <= '9';
}
