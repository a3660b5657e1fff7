#pragma once

#include "ui/desktop/input/input_events.h"

struct _XDisplay;

// Another program may show a dialog for our window, such as the desktop's file dialog. Once the window
// manager knows that the two belong together, it keeps the dialog above the host. On the user-interface
// thread; times are those of platform::steady_us().
class DialogAdoption {
public:
    DialogAdoption(_XDisplay* display, NativeHandle window) : display_(display), window_(window) { }

    // The process that will show the dialog. Some never do so by themselves.
    void Await(int process, int64_t now_us);
    bool IsAwaited() const { return process_ != 0; }

    // In each frame until the dialog is there.
    void Look(int64_t now_us);

private:
    NativeHandle FindDialog() const;

    _XDisplay* display_;
    NativeHandle window_;
    int process_ = 0;
    int64_t give_up_us_ = 0;
};
