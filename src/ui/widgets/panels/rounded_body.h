#pragma once

#include "framework/geometry.h"

#include <cstdint>
#include <optional>

struct PBufferWindow;

// What rounded panels and speech bubbles look like. Colours are ids of the theme, or colours.
//
// The corners are cut by making them transparent, which shows only in the root of a layer.
struct RoundedBody {
    enum class Edge {
        none,
        outline, // in `edge_color`
        bevel, // light above and to the left, dark on the other sides
    };

    uint32_t color = 0;
    std::optional<uint32_t> second_color = {}; // at the bottom of a gradient
    float radius = 6;
    Edge edge = Edge::none;
    uint32_t edge_color = 0xFF444444;
    float edge_width = 1;

    // Both are at most half of the shorter side, whatever a theme says.
    float RadiusIn(const PRect& body) const;
    float EdgeWidthIn(const PRect& body) const;

    void Paint(PBufferWindow& buffer, const PRect& body, uint8_t bevel_alpha) const;

    // Gives an area, which may reach beyond the body, the colour that the body has at that height.
    void Fill(const PBufferWindow& buffer, const PRect& body, const PRect& area) const;
};
