#pragma once

#include "ui/desktop/input/input_events.h"

struct _XDisplay;

// The keyboard belongs to the host. A window borrows it while text is edited, and gives it back to whoever
// had it. On the user-interface thread.
class KeyboardFocus {
public:
    KeyboardFocus(_XDisplay* display, NativeHandle window, NativeHandle host)
        : display_(display), window_(window), host_(host)
    {
    }

    void Take();
    void Return();

private:
    NativeHandle Holder(int* revert_to = nullptr) const;

    _XDisplay* display_;
    NativeHandle window_;
    NativeHandle host_;
    NativeHandle holder_before_ = 0;
    int revert_before_ = 0;
};
