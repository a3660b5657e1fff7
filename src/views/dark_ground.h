#pragma once

#include "framework/color.h"

// Whether what the music views paint on a ground of this colour has to be light to be seen.
constexpr bool is_dark_ground(uint32_t ground)
{
    return color_brightness(ground) < color_brightness(0xFF787878);
}
