#pragma once

#include "ui/core/elements/element.h"

// A value that is shown as bare text, and lights up under the pointer to say that it can be changed.
class FieldText {
public:
    enum class Font { row, system };
    enum class Look { normal, disabled };

    explicit FieldText(std::string_view text, Font font = Font::row);

    const PString& Text() const { return text_.Text(); }
    bool SetText(std::string_view text); // false: it had this text already

    // In pixels
    float Width() { return text_.Width(); }
    PTextSize SizeOf(std::string_view other_text) const;

    bool IsHovered() const { return is_hovered_; }

    // For the MouseOver of the element that shows it, which is repainted when the light changes.
    void FollowPointer(UIElement& owner, const PRect& hit_rect, PPoint at, Hover hover, const PMessage* drag);
    void ForgetPointer() { is_hovered_ = false; }

    void Draw(PBufferWindow& buffer, PPoint top_left, Look look);
    void RefreshMetrics();

private:
    PStyledText text_;
    Font font_;
    bool is_hovered_ = false;
};
