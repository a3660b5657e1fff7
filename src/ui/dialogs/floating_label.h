#pragma once

#include "ui/core/layers/layer.h"

#include <memory>

class UIRoundedBackground;
class UIString;
class UIWindowBase;
struct PFont;

// One line of text on a small panel above everything else, which tells a value while its owner drags
// something. It is seen as long as this object lives, unless the window closes earlier: then the calls do
// nothing.
class UIFloatingLabel {
public:
    // The text is black, on a panel of this colour whose top left corner is at the point. No font is the
    // system font.
    UIFloatingLabel(
        UIWindowBase& window, const PString& text, uint32_t color, std::shared_ptr<PFont> font, PPoint at);
    ~UIFloatingLabel();
    UIFloatingLabel(const UIFloatingLabel&) = delete;
    UIFloatingLabel& operator=(const UIFloatingLabel&) = delete;

    // The panel fits itself to the text. Without a colour it keeps its own.
    void SetText(const PString& text, uint32_t color = 0);

    // It stays inside the window.
    void MoveTo(PPoint at);

    LayerId GetLayer() const { return layer_; }

private:
    UIWindowBase& window_;
    LayerId layer_ = LayerId::none;
    PPoint at_; // as the owner wants it

    // The layer owns them.
    UIRoundedBackground* panel_ = nullptr;
    UIString* label_ = nullptr;
};
