#pragma once

#include "framework/color.h"
#include "ui/core/layers/layer.h"

class UIWindowBase;

// A colour as its sliders show it.
struct HsbColor {
    hsv_color hsv;
    uint8_t alpha = 255;
};

// The sliders that a bubble has below that of the hue.
struct HsbSliders {
    bool saturation_and_brightness = true;
    bool transparency = false;
};

// Opens a bubble of sliders that points at the swatch from the right, or from the left where the window ends
// too soon. A press outside closes it. The callback gets the whole colour whenever a slider reports.
LayerId show_hsb_bubble(UIWindowBase& window, HsbColor color, HsbSliders shown, const PRect& swatch,
    std::function<void(HsbColor)> on_change);
