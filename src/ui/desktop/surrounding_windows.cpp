#include "ui/desktop/surrounding_windows.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <algorithm>

NativeHandle parent_window(Display* display, NativeHandle window)
{
    Window root = None, parent = None, *children = nullptr;
    unsigned count;
    XQueryTree(display, window, &root, &parent, &children, &count);
    if (children)
        XFree(children);
    return parent == root ? None : parent;
}

NativeHandle outermost_window(Display* display, NativeHandle window)
{
    while (NativeHandle parent = parent_window(display, window))
        window = parent;
    return window;
}

void listen_around(Display* display, NativeHandle window, long event_mask)
{
    for (; window != None; window = parent_window(display, window)) {
        XWindowAttributes attributes;
        if (XGetWindowAttributes(display, window, &attributes))
            XSelectInput(display, window, attributes.your_event_mask | event_mask);
    }
}

std::vector<unsigned long> read_numbers(Display* display, NativeHandle window, const char* property)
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

NativeHandle managed_window_around(Display* display, NativeHandle window)
{
    while (window != None && read_numbers(display, window, "WM_STATE").empty())
        window = parent_window(display, window);
    return window;
}

bool is_maximized(Display* display, NativeHandle window)
{
    const NativeHandle managed = managed_window_around(display, window);
    return managed != None
        && std::ranges::count(read_numbers(display, managed, "_NET_WM_STATE"),
            XInternAtom(display, "_NET_WM_STATE_MAXIMIZED_VERT", False));
}

NativeHandle topmost_companion(Display* display, NativeHandle window)
{
    constexpr const char* process = "_NET_WM_PID";
    const std::vector<unsigned long> own_process = read_numbers(display, window, process);
    auto is_companion = [&](Window other) {
        XWindowAttributes attributes;
        Window owner = None;
        return other != window && read_numbers(display, other, process) == own_process
            && XGetWindowAttributes(display, other, &attributes) && attributes.map_state == IsViewable
            && !(XGetTransientForHint(display, other, &owner) && owner == window);
    };
    const std::vector<unsigned long> windows =
        read_numbers(display, DefaultRootWindow(display), "_NET_CLIENT_LIST_STACKING");
    const auto found = std::find_if(windows.rbegin(), windows.rend(), is_companion);
    return found != windows.rend() && !own_process.empty() ? *found : None;
}
