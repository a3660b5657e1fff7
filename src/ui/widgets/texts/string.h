#pragma once

#include "ui/core/elements/element.h"
#include "ui/paint/theme/color_ids.h"

#include <optional>

// How high an element with a text is.
enum class TextHeight {
    tight, // as its text
    row, // at least one row, with the text in its middle: it lines up with the controls beside it
};

// The colour of a text under the pointer. On a light window a darker blue is drawn in its place.
constexpr uint32_t default_hover_color = 0xFF9BC0FF;

// A text that is only read: a caption, a status line, the words of a bubble. It may have tags, and sizes
// itself to its text.
//
// It lets the pointer through. For the hover colour and the callbacks its owner adds
// element_flag::takes_hover and takes_presses. With LayoutKind::custom, and a size mode and limits that let
// it shrink, it wraps to the width that its box gives it.
class UIString : public UIElement {
public:
    enum class Align { left, center, right };
    enum class Effect {
        none,
        shadow_on_light, // one pixel off, and only where the ground is light
        outline,
        drop_shadow, // two pixels off
        wide_outline,
    };

    // For `wrap_width`
    static constexpr int no_wrapping = 0;
    static constexpr int wrap_at_frame = 1;

    // No font is the system font. Colours are ids of the theme, or colours.
    UIString(const PString& text, std::shared_ptr<PFont> font, uint32_t color,
        TextHeight height = TextHeight::row);
    explicit UIString(const PString& text, TextHeight height = TextHeight::row);

    // What is shown; the help is UIElement::SetText. Setting the same text again costs nothing.
    const PString& Text() const { return block_.Text(); }
    void SetText(const PString& text);

    // For names of the user's: brackets are text.
    void SetPlain(bool is_plain);

    // The effect fades faster than the text: it is gone at an alpha of two thirds, and for ids of the theme.
    void SetColor(uint32_t color);
    uint32_t Color() const { return color_; }

    void Draw(PBufferWindow& buffer) override;
    void MouseDown(const MouseEvent& event) override;
    void MouseOver(PPoint at, Hover hover, PMessage* drag) override;
    void OnDetachedFromWindow() override;
    void UpdatePreferredSize() override;
    void ComputeNaturalSize() override;
    bool LayoutChildren(float width, float height) override;
    void RefreshMetrics() override;

    uint32_t background_color = 0;
    uint32_t hover_color = default_hover_color;
    std::optional<uint8_t> alpha_override;
    Effect effect = Effect::none;
    uint32_t effect_color = 0;
    Align alignment = Align::left;
    PPoint offset; // of the text from its place
    int wrap_width = no_wrapping; // or pixels
    float fixed_width = 0; // when not 0, preferred in place of the text's
    float fixed_height = 0;

    // The flag tells that the button was not the left one.
    std::function<void(UIString&, bool is_other_button)> on_click;
    std::function<void(UIString&, bool is_other_button)> on_double_click;

    // For a press, while it is hovered, that neither of the two takes.
    std::function<void(UIString&)> on_hover_click;

private:
    void ContentChanged();
    PPoint TextPlace();
    uint32_t TextColor() const;
    uint32_t ColorOnDarkGround() const;
    void DrawText(const PBufferWindow& buffer, PPoint at, uint32_t color);

    PStyledText block_;
    uint32_t color_;
    TextHeight height_;
    bool is_hovered_ = false;
    bool is_laid_out_ = false; // the frame was given to this text, not to an earlier one
};
