#pragma once

#include "ui/core/pixel_buffer.h"

// Fills `rect` with a gradient that runs from the first colour at `from` to the second at `to` and stays
// plain beyond them. It is blended when the first colour is translucent, else copied. Along an axis the
// alphas run as well; on a slant the first one holds throughout. Returns the part that was visible.
PRect buffer_fill_gradient(const PBufferWindow& buffer, uint32_t from_color, uint32_t to_color,
    const PRect& rect, PPoint from, PPoint to);
