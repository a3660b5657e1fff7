#pragma once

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
