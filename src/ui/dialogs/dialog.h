#pragma once

#include "ui/core/layers/layer.h"

#include <memory>

class UIWindowBase;

// What a dialog has besides its content, and where it stands.
struct DialogOptions {
    std::string_view title = {};

    // What it is about; without one, the whole window.
    PRect target = {};

    // TailSide::top puts it below the target, and so on; where there is no room, it goes to the opposite
    // side. Without a tail, or with room on neither side, it is centred on the target.
    TailSide tail = TailSide::none;
    bool tail_in_middle = false; // of its side, else at the start

    bool has_ok = false;
    bool has_cancel = false;
    std::function<void()> on_ok = {}; // before the dialog goes; it may wait
};

// Shows the content in a modal speech bubble, and returns at once. Its buttons and a press outside close it;
// the layer's `on_close` tells of that. Content that is too large for the window shrinks, or scrolls.
LayerId show_dialog(UIWindowBase& window, std::unique_ptr<UIElement> content, const DialogOptions& options);

// For a dialog into which the user types: it has the keyboard, so that no key gets past it, and Escape closes
// it.
void give_keyboard(UIWindowBase& window, LayerId dialog);
