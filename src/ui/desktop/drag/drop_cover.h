#pragma once

#include "ui/desktop/drag/xdnd_connection.h"

union _XEvent;

// An invisible window right above one of ours. To whoever drags, it is a window of the desktop like any
// other, so it gets the messages that would go to the host's window, and never to ours inside that.
class DropCover {
public:
    enum class Source {
        program, // of X
        compositor, // drags for a program of Wayland, and only over windows that it manages
    };

    // `top_level` is the host's window around ours. The first Follow() lays the cover.
    DropCover(XdndConnection& connection, Source source, NativeHandle covered, NativeHandle top_level);
    ~DropCover();
    DropCover(const DropCover&) = delete;

    // Covers what can be seen of our window now.
    void Follow();

    // By which the window manager tells what it has done with the cover.
    void HandleEvent(const _XEvent& event);

    NativeHandle Handle() const { return handle_; }
    NativeHandle Covered() const { return covered_; }

private:
    void CreateForPrograms();
    void CreateForCompositor();
    void Introduce();
    void PutAboveHost();
    void AskWindowManager(const char* request, NativeHandle window, const std::array<long, 3>& details);

    XdndConnection& connection_;
    _XDisplay* display_ = connection_.display;
    Source source_;
    NativeHandle covered_;
    NativeHandle top_level_;
    NativeHandle handle_ = 0;
    NativeHandle colours_ = 0; // a resource of X
    PRect area_; // on the screen; empty while it is hidden
};
