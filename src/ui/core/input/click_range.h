#pragma once

#include "framework/geometry.h"

#include <cmath>

// A click may shake: two places are those of one when they are no more than 5 pixels apart on either axis.
inline bool is_beyond_click_range(PPoint a, PPoint b)
{
    constexpr float range = 5;
    return std::abs(a.x - b.x) > range || std::abs(a.y - b.y) > range;
}
