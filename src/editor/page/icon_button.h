#pragma once

#include "ui/widgets/buttons/button.h"

// A small button of the main page: an icon that gets a round ground under the pointer.
class IconButton : public UIButton {
public:
    enum class Acts {
        at_release, // it is lit while it is held
        at_press, // its owner says when it is lit
    };

    struct Look {
        const char* name; // of the element
        uint32_t icon;
        PString help;
        float scale = 0.8f; // of the drawing
        float rows = 1; // the button's width and height, in rows of text
        uint32_t color = UIColor::icon;
        uint32_t lit_color = UIColor::icon_on;
        bool turns_grey = false; // while it is disabled, else it is dimmed
    };

    IconButton(const Look& look, Acts acts, std::function<void(IconButton&)> act = {});

    bool WasPressedWith(int modifier) const { return (LastPress().modifiers & modifier) != 0; }
    bool WasDoubleClicked() const { return LastPress().clicks >= 2; }
    PPoint TopCenter() const; // where its bubbles point

    void SetLit(bool is_lit);
    void LightFor(int64_t duration_us); // a further call begins the time anew

    void RefreshMetrics() override;

private:
    void FetchIcons();

    const Look look_;
    TimerId light_timer_ = TimerId::none;
};
