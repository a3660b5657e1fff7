#include "ui/desktop/input/focus_proxy.h"

#include <X11/Xlib.h>

namespace {

constexpr int64_t time_between_looks_us = 50'000;

bool is_one_pixel(Display* display, Window window)
{
    XWindowAttributes attributes;
    return window != None && window != PointerRoot && XGetWindowAttributes(display, window, &attributes)
        && attributes.width == 1 && attributes.height == 1;
}

bool lies_within(Display* display, Window window, Window outer)
{
    while (window != None && window != outer)
        window = parent_window(display, window);
    return window != None;
}

} // namespace

NativeHandle focus_holder(Display* display, int* revert_to)
{
    Window holder = None;
    int revert = RevertToNone;
    XGetInputFocus(display, &holder, &revert);
    if (revert_to)
        *revert_to = revert;
    return holder;
}

NativeHandle parent_window(Display* display, NativeHandle window)
{
    Window root = None, parent = None, *children = nullptr;
    unsigned count;
    XQueryTree(display, window, &root, &parent, &children, &count);
    if (children)
        XFree(children);
    return parent == root ? None : parent;
}

void FocusProxy::NotePointer(bool is_inside)
{
    is_inside_ = is_inside;
    next_look_us_ = 0;
}

void FocusProxy::Follow(int64_t now_us)
{
    if (!is_inside_)
        return Restore();
    if (host_ && now_us >= next_look_us_) {
        next_look_us_ = now_us + time_between_looks_us;
        Bypass();
    }
}

void FocusProxy::Bypass()
{
    const Window holder = focus_holder(display_);
    if (holder == no_proxy_)
        return;
    const Window around = is_one_pixel(display_, holder) ? parent_window(display_, holder) : None;
    if (!lies_within(display_, host_, around)) {
        no_proxy_ = holder;
        return;
    }
    proxy_ = holder;
    around_proxy_ = around;
    XSetInputFocus(display_, around, RevertToParent, CurrentTime);
    XFlush(display_);
}

void FocusProxy::Restore()
{
    if (proxy_ && focus_holder(display_) == around_proxy_) {
        XSetInputFocus(display_, proxy_, RevertToParent, CurrentTime);
        XFlush(display_);
    }
    proxy_ = None;
}
