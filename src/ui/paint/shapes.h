#pragma once

#include "ui/paint/pixel_buffer.h"

// An outline, one pixel wide, along the inside of what buffer_fill_rect() would fill.
void buffer_draw_frame(const PBufferWindow& buffer, FillMode mode, uint32_t color, const PRect& rect);

enum class Hatching {
    narrow, // one pixel in 8
    wide, // three in 16
};

// Stripes from upper right to lower left. Copies or blends; other
// modes draw nothing.
void buffer_fill_hatched(
    const PBufferWindow& buffer, FillMode mode, uint32_t color, Hatching hatching, const PRect& rect);

// A smooth disc. FillMode::blend leaves the pixels around it alone. The other modes make everything
// transparent that lies in its bounding square but outside of the disc: with a clip rectangle around a corner
// they round that corner. Of `color` the alpha modes use nothing.
void buffer_draw_disc(
    const PBufferWindow& buffer, FillMode mode, uint32_t color, PPoint center, float radius);

// A smooth ring; its thickness goes inwards. Modes as for the disc; the hole stays untouched.
void buffer_draw_ring(
    const PBufferWindow& buffer, FillMode mode, uint32_t color, PPoint center, float radius, float thickness);

// Colours that run along a diagonal, from `start_color` where the sum (or difference) of a pixel's
// coordinates is `start` to `end_color` where it is `end`. The alpha of the first holds throughout.
struct DiagonalGradient {
    enum Diagonal { x_plus_y, x_minus_y } diagonal = x_plus_y;
    float start = 0;
    uint32_t start_color = 0;
    float end = 0;
    uint32_t end_color = 0;

    uint32_t ColorAt(float x, float y) const;
};
void buffer_draw_ring(const PBufferWindow& buffer, FillMode mode, const DiagonalGradient& gradient,
    PPoint center, float radius, float thickness);

// A disc that continues the colours beside it: each row takes that of the pixel at its centre column, or of
// the column before it when `side` is negative. Rounds the ends of shaded frames.
void buffer_draw_disc_sampled(const PBufferWindow& buffer, PPoint center, float radius, float side);

// A ball, lit from the upper left. Made for radii up to 18 pixels.
void buffer_draw_ball(const PBufferWindow& buffer, uint32_t color, PPoint center, float radius);
