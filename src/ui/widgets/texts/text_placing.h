#pragma once

#include "ui/widgets/texts/string.h"

// What the elements that show a text have in common.

// How far below the element's top its text begins.
float text_top(const PStyledText& text, TextHeight height);

// How far below the top of a row a text begins that stands on the line of the row's labels, whatever its
// font.
float top_on_baseline(const PStyledText& text);

// The same for a text in the middle of a box. In a box as high as a row, the system font is on that line too.
float top_in_middle(float box_height, float text_height);

// The width and the height that the element needs.
PPoint text_extent(PStyledText& text, TextHeight height);

// The element's frame, moved by the offsets that it scrolls with, unless a scroll group has moved it already.
PRect scrolled_frame(const UIElement& element);

// `hover_color` as it is drawn in the present theme.
uint32_t resolve_hover_color(uint32_t hover_color);
