#pragma once

#include "ui/core/window/window.h"

// When a window shows help: after the pointer has rested on an element that has some, and until it moves on.
class PopupHelp {
public:
    explicit PopupHelp(WindowParts& parts) : parts_(parts) { }

    static void SetDelay(HelpDelay delay); // of all windows, from any thread

    void SetDisplay(std::unique_ptr<HelpDisplay> display) { display_ = std::move(display); }
    void SetMode(HelpMode mode);
    HelpMode Mode() const { return mode_; }

    void Show(const PString& text, std::unique_ptr<UIElement> content, PPoint at);
    void Hide();
    bool IsShown() const { return is_shown_; }
    void Suppress();
    void Allow() { suppressions_--; }

    // The delay begins anew, or ends without help.
    void Rearm();
    void Disarm();

    // `hovered` is the element that takes the hover at the new place, or null.
    void PointerMoved(PPoint at, const UIElement* hovered);

    void Forget(const UIElement& element);

private:
    void Offer();

    WindowParts& parts_;
    std::unique_ptr<HelpDisplay> display_;
    HelpMode mode_ = HelpMode::off;
    int suppressions_ = 0;
    TimerId delay_ = TimerId::none;

    bool is_shown_ = false;
    LayerId bubble_ = LayerId::none;
    PPoint shown_at_;
    const UIElement* element_ = nullptr; // whose help is shown, or was last offered
    const UIElement* dismissed_ =
        nullptr; // the pointer moved away on it: no help until it has been elsewhere
};
