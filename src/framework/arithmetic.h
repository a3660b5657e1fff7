#pragma once

#include <limits>

// Whole-number division in the two ways that / and % don't offer. The divisor is above 0.

// Rounds towards minus infinity: floor_div(-1, 12) is -1.
constexpr int floor_div(int value, int divisor)
{
    int quotient = value / divisor;
    return value % divisor < 0 ? quotient - 1 : quotient;
}

// The remainder from 0 up to the modulus that belongs to floor_div: wrap(-1, 12) is 11.
constexpr int wrap(int value, int modulus)
{
    int remainder = value % modulus;
    return remainder < 0 ? remainder + modulus : remainder;
}

// The whole part of a number, towards zero. What no int can hold becomes the nearest one, and NaN becomes 0:
// numbers from files may be anything.
constexpr int to_int(double value)
{
    using Limits = std::numeric_limits<int>;
    if (value >= Limits::max())
        return Limits::max();
    if (value <= Limits::min())
        return Limits::min();
    return value == value ? static_cast<int>(value) : 0;
}
