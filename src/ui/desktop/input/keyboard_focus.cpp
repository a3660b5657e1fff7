#include "ui/desktop/input/keyboard_focus.h"

#include <X11/Xlib.h>

NativeHandle KeyboardFocus::Holder(int* revert_to) const
{
    Window holder = None;
    int revert = RevertToNone;
    XGetInputFocus(display_, &holder, &revert);
    if (revert_to)
        *revert_to = revert;
    return holder;
}

void KeyboardFocus::Take()
{
    int revert_to;
    NativeHandle holder = Holder(&revert_to);
    if (holder == window_)
        return;
    holder_before_ = holder;
    revert_before_ = revert_to;
    XSetInputFocus(display_, window_, RevertToParent, CurrentTime);
    XFlush(display_);
}

void KeyboardFocus::Return()
{
    if (Holder() != window_)
        return; // the user has gone elsewhere with it
    XWindowAttributes attributes;
    bool is_window = holder_before_ != None && holder_before_ != PointerRoot;
    bool is_gone = is_window
        && (!XGetWindowAttributes(display_, holder_before_, &attributes)
            || attributes.map_state != IsViewable);
    NativeHandle fallback = host_ ? host_ : PointerRoot;
    XSetInputFocus(display_, is_gone ? fallback : holder_before_, revert_before_, CurrentTime);
    XFlush(display_);
}
