#pragma once

#include "ui/core/elements/element.h"

// What several panels draw over their ground.

// Ids of the theme, or colours. 0 isn't seen.
struct SideColors {
    uint32_t left = 0;
    uint32_t top = 0;
    uint32_t right = 0;
    uint32_t bottom = 0;
};

// Lines of one pixel along the inside of a rectangle. The corners belong to the top and the bottom.
void draw_sides(const PBufferWindow& buffer, const PRect& rect, const SideColors& colors);

// Dots in the lower right corner of `area`, which tell that the panel can be resized. A panel of a fixed size
// gets none.
void draw_dotted_grip(const PBufferWindow& buffer, const UIElement& panel, const PRect& area);

// Stripes that suit the size of the text.
void draw_stripes(const PBufferWindow& buffer, uint32_t color, const PRect& area);
