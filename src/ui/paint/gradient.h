#pragma once

#include "ui/paint/pixel_buffer.h"

// Fills `rect` with a gradient that runs from the first colour at `from` to the second at `to` and stays
// plain beyond them. It is blended when the first colour is translucent, else copied. Along an axis the
// alphas run as well; on a slant the first one holds throughout. Returns the part that was visible.
PRect buffer_fill_gradient(const PBufferWindow& buffer, uint32_t from_color, uint32_t to_color,
    const PRect& rect, PPoint from, PPoint to);

// The colour of one pixel, counted from the first, of a gradient that is `length` pixels long. All four
// channels run in equal steps.
uint32_t gradient_color(uint32_t from_color, uint32_t to_color, int pixel, int length);
