#include "ui/desktop/host_sight.h"

#include "ui/desktop/input/focus_proxy.h"
#include "ui/desktop/managed_windows.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>

void HostSight::ListenAround(NativeHandle host)
{
    for (Window window = host; window != None; window = parent_window(display_, window)) {
        XWindowAttributes attributes;
        if (XGetWindowAttributes(display_, window, &attributes))
            XSelectInput(display_, window, attributes.your_event_mask | StructureNotifyMask);
    }
}

bool HostSight::HasVanished(int64_t now_us)
{
    if (!IsInDoubt() || now_us < look_us_)
        return false;
    look_us_ = 0;
    XWindowAttributes attributes;
    if (!XGetWindowAttributes(display_, window_, &attributes) || attributes.map_state == IsViewable)
        return false;
    const Window managed = managed_window_around(display_, window_);
    return managed == None || read_numbers(display_, managed, "WM_STATE").front() == WithdrawnState;
}
