#pragma once

#include <cstdint>

// Blending of 32-bit pixels, 0xAARRGGBB with straight alpha. Alpha weighs by 256, not 255: opaque white
// over black gives 254. The three ways differ in the pixel's own alpha: a colour moves it towards opaque,
// source pixels move it towards theirs, blend_color() in framework/color.h leaves it.

// Moves every channel of `pixel` towards `target` by weight / 256.
constexpr uint32_t blend_pixel(uint32_t pixel, uint32_t target, uint32_t weight)
{
    const uint32_t red_blue = (target & 0xFF00FF) * weight + (pixel & 0xFF00FF) * (256 - weight);
    const uint32_t alpha_green = (target >> 8 & 0xFF00FF) * weight + (pixel >> 8 & 0xFF00FF) * (256 - weight);
    return (red_blue >> 8 & 0xFF00FF) | (alpha_green & 0xFF00FF00);
}

// The alpha for a pixel of which a shape covers a fraction of 0 or more; over 1 counts as 1.
constexpr uint32_t coverage_alpha(float fraction)
{
    return fraction >= 1 ? 255 : static_cast<uint32_t>(fraction * 255);
}

// How a colour reaches the pixels under it.
enum class FillMode {
    copy, // replaces them, alpha included
    blend, // lies over them by its alpha
    set_alpha, // gives them its alpha, they keep their colour
    scale_alpha, // multiplies their alpha by its own, they keep their colour
};

constexpr uint32_t fill_pixel(FillMode mode, uint32_t pixel, uint32_t color)
{
    switch (mode) {
    case FillMode::copy:
        return color;
    case FillMode::blend:
        return blend_pixel(pixel, color | 0xFF000000, color >> 24);
    case FillMode::set_alpha:
        return (pixel & 0xFFFFFF) | (color & 0xFF000000);
    case FillMode::scale_alpha:
        return (pixel & 0xFFFFFF) | ((pixel >> 24) * (color >> 24) >> 8) << 24;
    }
    return pixel;
}

void fill_span(FillMode mode, uint32_t* pixels, int count, uint32_t color);

// One colour over a run of pixels.
void blend_span_color(uint32_t* pixels, int count, uint32_t color);

// A run of pixels over another, each by its own alpha; then also by a global alpha of 0 to 255.
void blend_span(const uint32_t* source, uint32_t* destination, int count);
void blend_span_alpha(const uint32_t* source, uint32_t* destination, int count, int alpha);

// One colour through 8-bit coverage, as glyphs are drawn.
void blend_span_mask(const uint8_t* coverage, uint32_t* destination, int count, uint32_t color);
