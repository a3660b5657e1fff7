#include "ui/desktop/dialog_adoption.h"

#include "ui/desktop/input/focus_proxy.h"

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <vector>

namespace {

// A property that is a list of numbers; empty when the window has none.
std::vector<unsigned long> read_numbers(Display* display, Window window, const char* property)
{
    constexpr long most_numbers = 4096;
    Atom type;
    int format = 0;
    unsigned long count = 0, rest;
    unsigned char* data = nullptr;
    XGetWindowProperty(display, window, XInternAtom(display, property, False), 0, most_numbers, False,
        AnyPropertyType, &type, &format, &count, &rest, &data);
    const auto* numbers = reinterpret_cast<const unsigned long*>(data);
    std::vector<unsigned long> result;
    if (data && format == 32)
        result.assign(numbers, numbers + count);
    if (data)
        XFree(data);
    return result;
}

// The window around ours that the window manager knows.
Window managed_window_around(Display* display, Window window)
{
    while (window != None && read_numbers(display, window, "WM_STATE").empty())
        window = parent_window(display, window);
    return window;
}

}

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
