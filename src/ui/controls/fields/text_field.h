#pragma once

#include "ui/controls/fields/field_text.h"
#include "ui/controls/value_drag.h"

// The base of the controls that are nothing but a text, one row high: the compact choice, the number, the
// tempo and the signature. It shows the text and lights it; what the pointer changes is theirs.
class TextField : public UIElement, public DragCallbacks {
public:
    const PString& ShownText() const { return text_.Text(); }
    bool IsHovered() const { return text_.IsHovered(); }

    // Where the pointer works it: as wide as the text, or the whole frame while there is none.
    virtual PRect GetTextRect();

    void Draw(PBufferWindow& buffer) override;
    void MouseOver(PPoint at, Hover hover, PMessage* drag) override;
    void UpdatePreferredSize() override;
    void RefreshMetrics() override;
    void OnDetachedFromWindow() override;

protected:
    enum class WhenDisabled { looks_the_same, dims };
    TextField(std::string_view first_text, WhenDisabled when_disabled);

    // How wide the field wants to be, in pixels.
    virtual float MeasureWidth() = 0;

    // Repaints it, unless it shows this text already: then the answer is false.
    bool ShowText(std::string_view text);

    // Asks for a layout if the field now wants another width than when it was last sized.
    void FitWidth();

    float TextWidth() { return text_.Width(); }
    float WidthOf(std::string_view text) const { return static_cast<float>(text_.SizeOf(text).width); }
    FieldText::Look CurrentLook() const;

private:
    FieldText text_;
    WhenDisabled when_disabled_;
    float measured_width_ = size_unknown;
};
