#pragma once

#include "ui/desktop/input/cursor_kind.h"
#include "ui/desktop/input/input_events.h"
#include "ui/paint/pixel_buffer.h"

#include <map>

struct _XDisplay;

// A cursor of X from a picture; 0 on failure.
unsigned long make_picture_cursor(_XDisplay* display, const PBufferWindow& picture, int hot_x, int hot_y);

// The look of the pointer over one window. SDL has one cursor for all windows, so this asks X itself.
// On the user-interface thread.
class WindowCursor {
public:
    WindowCursor(_XDisplay* display, NativeHandle window) : display_(display), window_(window) { }
    WindowCursor(const WindowCursor&) = delete;

    void Set(CursorKind kind);

    // After events of the pointer: SDL puts its own cursor on every window when the pointer comes or goes.
    void Renew();

    // Before the window ends.
    void FreeAll();

private:
    _XDisplay* display_;
    NativeHandle window_;
    CursorKind kind_ = CursorKind::arrow;
    std::map<CursorKind, unsigned long> cursors_; // each is made at its first use
};
