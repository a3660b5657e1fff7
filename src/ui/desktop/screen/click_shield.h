#pragma once

#include "ui/desktop/input/input_events.h"

struct _XDisplay;

// A pop-up that reaches over the host's windows is gone after the first press of a double click on it, and
// the second would be the host's. An unseen window at that place takes it. On the user-interface thread.
class ClickShield {
public:
    explicit ClickShield(_XDisplay* display) : display_(display) { }
    ClickShield(const ClickShield&) = delete;

    bool IsUp() const { return window_ != 0; }
    void Raise(PPoint on_screen, int64_t now_us);
    void Lower();
    void LowerInTime(int64_t now_us); // for every frame: when a second press would be no double click

private:
    _XDisplay* display_;
    NativeHandle window_ = 0;
    int64_t due_us_ = 0;
};
