#pragma once

#include "music/pitch_class.h"

// Whether a piano plays this pitch with a black key.
constexpr bool is_black_key(int pitch)
{
    constexpr int black_keys = 0b0101'0010'1010;
    return black_keys & pitch_class_bit(pitch);
}
