#pragma once

#include "framework/geometry.h"
#include "ui/core/elements/element_references.h"
#include "ui/core/elements/size_rules.h"

// How an element shows a large content through its frame. The element keeps the offsets inside the content
// and repaints the bars; drawing the content at the offsets is up to its subclass.
struct ui_scroll_info {
    PRect content; // invalid: nothing to scroll

    // The point of the content at the frame's top left corner; with element_flag::scroll_places_content, the
    // content's place inside the frame.
    PPoint offset;

    Insets margins; // parts of the frame that show no content
    float scale_x = 1; // pixels for a unit of the content
    float scale_y = 1;
    WeakElement<> horizontal_bar;
    WeakElement<> vertical_bar;
};
