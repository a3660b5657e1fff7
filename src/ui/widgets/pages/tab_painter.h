#pragma once

#include "ui/paint/direct_renderer.h"

// How one tab is to look. The colours are plain values.
struct TabLook {
    uint32_t color = 0;
    uint32_t text_color = 0;
    uint32_t shading = 0; // 1 to 3 make the top ever lighter; with any other the tab is flat
    bool is_selected = false;

    bool operator==(const TabLook&) const = default;
};

// A tab, described in a frame whose top left corner is at (0, 0).
struct TabShape {
    PDirectRenderer renderer;
    float advance = 0; // how far to the right the next tab starts
};

// The usual tab: rounded above, with the label in its middle. A width or height above 0 holds in place of
// what the label needs.
TabShape paint_tab(std::string_view label, const TabLook& look, float forced_width, float forced_height);
