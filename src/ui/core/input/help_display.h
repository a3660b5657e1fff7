#pragma once

#include "ui/core/layers/layer.h"

#include <memory>

enum class HelpMode { off, status_line, bubble };
enum class HelpDelay { brief, medium, patient }; // 128, 512 and 1024 ms

// Shows pop-up help for a window, which decides when. It is built of widgets, and so filled by a higher
// floor.
class HelpDisplay {
public:
    virtual ~HelpDisplay() = default;

    // A layer with the text, or without one with the element, whose top left corner is at the point.
    // The window fades it out and removes it.
    virtual LayerId ShowBubble(const PString& text, std::unique_ptr<UIElement> content, PPoint at) = 0;

    virtual void ShowStatus(const PString& text) = 0;
};
