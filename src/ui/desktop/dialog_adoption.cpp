#include "ui/desktop/dialog_adoption.h"

#include "ui/desktop/surrounding_windows.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <vector>

void DialogAdoption::Await(int process, int64_t now_us)
{
    constexpr int64_t patience_us = 10'000'000;
    process_ = process;
    give_up_us_ = now_us + patience_us;
}

void DialogAdoption::Look(int64_t now_us)
{
    if (!IsAwaited())
        return;
    const Window dialog = FindDialog();
    if (const Window owner = dialog ? managed_window_around(display_, window_) : None) {
        XSetTransientForHint(display_, dialog, owner);
        XFlush(display_);
    }
    if (dialog || now_us > give_up_us_)
        process_ = 0;
}

NativeHandle DialogAdoption::FindDialog() const
{
    for (Window window : read_numbers(display_, DefaultRootWindow(display_), "_NET_CLIENT_LIST")) {
        if (read_numbers(display_, window, "_NET_WM_PID")
            == std::vector{static_cast<unsigned long>(process_)})
            return window;
    }
    return None;
}
