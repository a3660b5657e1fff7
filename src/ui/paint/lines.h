#pragma once

#include "ui/paint/pixel_buffer.h"

// A line one pixel wide, without smoothing. FillMode::copy writes the colour, FillMode::blend lays it over
// and keeps the pixels' alpha, other modes draw nothing. The line is cut to `clip` and the buffer's own clip
// rectangle, both half a pixel larger on every side.
void buffer_draw_line(
    const PBufferWindow& buffer, FillMode mode, uint32_t color, const PRect& clip, PPoint start, PPoint end);

// Moves both points onto the part of the segment that lies in `rect`, edges included. False when none does.
bool clip_segment_to_rect(PPoint& start, PPoint& end, const PRect& rect);

// A smooth, opaque line of five thicknesses, from a hairline to about five pixels. The colour's alpha isn't
// used.
void buffer_draw_line_aa(
    const PBufferWindow& buffer, uint32_t color, PPoint start, PPoint end, int thickness);
