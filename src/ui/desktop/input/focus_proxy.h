#pragma once

#include "ui/desktop/input/input_events.h"

struct _XDisplay;

// X gives a key to the window under the pointer, if that lies inside the one that has the focus. But some
// toolkits keep the focus in a proxy: a hidden window of one pixel beside ours, from which no key gets to us.
// So while the pointer is over our window, this moves the focus from the proxy up to the host's window around
// both. The host stays active; one that keeps taking the focus back is left alone. Times are those of
// platform::steady_us().
class FocusProxy {
public:
    FocusProxy(_XDisplay* display, NativeHandle host) : display_(display), host_(host) { }

    // In each frame. The host may put the focus into its proxy again at any time: this listens to the windows
    // around ours, whose events bring frames.
    void Follow(bool has_pointer, int64_t now_us);

    // After a click, at which hosts set their focus anew: what was found out about this one is forgotten.
    void LookAfresh();

    // Puts the focus back into the proxy, unless it has gone elsewhere.
    void Restore();

    // The proxy that would have the focus without us, or 0. It is where the host expects its keys.
    NativeHandle Bypassed() const { return proxy_; }

private:
    bool Bypass();

    _XDisplay* display_;
    NativeHandle host_;
    NativeHandle proxy_ = 0;
    NativeHandle around_proxy_ = 0;
    NativeHandle no_proxy_ = 0; // the last holder of the focus that was found to be none
    int bypasses_in_a_row_ = 0;
    int64_t next_look_us_ = 0;
};

// Who has the focus now.
NativeHandle focus_holder(_XDisplay* display, int* revert_to = nullptr);

// Does nothing unless `from` has the focus: the user may have gone to another program.
void move_focus(_XDisplay* display, NativeHandle from, NativeHandle to, int revert_to);
