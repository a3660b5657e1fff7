#pragma once

#include "ui/desktop/input/input_events.h"

struct _XDisplay;

// Notices when the host hides the window in which ours lies, as some do when the user closes it. X tells ours
// nothing of that, so this listens to the windows around it. A host that is minimized, or on another desktop,
// hides nothing. On the user-interface thread; times are those of platform::steady_us().
class HostSight {
public:
    HostSight(_XDisplay* display, NativeHandle window) : display_(display), window_(window) { }

    // Our window lies in the host's.
    void ListenAround(NativeHandle host);

    // Some window has vanished. Whether it was the host's, and why, is known a little later.
    void NoteVanished(int64_t now_us) { look_us_ = now_us + settling_us; }
    bool IsInDoubt() const { return look_us_ != 0; }

    // In each frame. True once for each time that the host hides it.
    bool HasVanished(int64_t now_us);

private:
    static constexpr int64_t settling_us = 200'000; // the window manager's, which writes down why

    _XDisplay* display_;
    NativeHandle window_;
    int64_t look_us_ = 0; // 0 = nothing to look for
};
