#pragma once

#include "framework/color.h"
#include "ui/paint/text/styled_text.h"

// What a track shows of its value.
enum class SliderKind : uint8_t {
    fill = 0, // it is filled up to the value
    hue_gradient = 1, // these two have a marker at the value
    grey_gradient = 2,
};

// All of a slider's picture that changes. Two equal looks are painted alike.
struct SliderLook {
    PString caption;
    bool is_enabled = true;

    // Whole pixels from the track's left edge. A gradient's marker stands at the end.
    float fill_begin = 0;
    float fill_end = 0;

    uint32_t fill_color = 0; // ids of the theme, or colours
    uint32_t track_color = 0;
    SliderKind kind = SliderKind::fill;
    hsv_color first_hue = {}; // of SliderKind::hue_gradient

    bool operator==(const SliderLook&) const = default;
};

// Paints a slider, and keeps its texts laid out from one painting to the next. Where the fill or a gradient
// would swallow a text, that changes its colour, if need be in the middle of a letter.
class SliderPainter {
public:
    SliderPainter() { RefreshFonts(); }

    void SetEndTexts(std::string_view left, std::string_view right);

    // After the text size or the theme has changed.
    void RefreshFonts();

    // Nothing is painted outside the track.
    void Paint(PBufferWindow& buffer, const PRect& track, const SliderLook& look);

private:
    void PaintTexts(PBufferWindow& buffer, const PRect& track, const SliderLook& look);

    PStyledText caption_;
    PStyledText left_text_;
    PStyledText right_text_;
};
