#pragma once

#include "editor/window/hosted_editor.h"
#include "ui/core/window/window_sdl.h"

// An editor that is a window of elements. The host's messages go to the window's looper. When the user closes
// a window of its own, the application is asked to close the editor.
//
// The window's threads run until it quits: who derives from this calls Window().Quit() first thing in the
// destructor.
class WindowEditor : public HostedEditor {
public:
    WindowClient& Client() final { return window_.Client(); }
    void Attach(PlatformWindow& platform) final;
    void Detach() final { window_.Detach(); }
    void HandleMessage(PMessage& message) final { window_.PostMessage(message); }

    UIWindowSDL& Window() { return window_; }

protected:
    explicit WindowEditor(PApplication& application);

    // Gives the window its elements and message handlers: at the first opening, when it has its size and
    // before its threads start. Messages that came earlier wait for them.
    virtual void BuildContent() = 0;

    // At every opening, behind that. Without the window's lock: only post.
    virtual void Opened() { }

private:
    UIWindowSDL window_;
    bool has_content_ = false;
};
