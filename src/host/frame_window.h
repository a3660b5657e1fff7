#pragma once

#include "platform/poller.h"
#include "ui/desktop/platform_window.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class X11ErrorGuard;
struct _XDisplay;
union _XEvent;

// A window on the screen with a bar of our own pixels and, below it, room for the window of a plug-in. It
// speaks to X alone: SDL has one queue of events for the process, and plug-ins read it. One thread uses it.
class FrameWindow {
public:
    struct Bar {
        WindowClient& client; // hears of the pointer over the bar, and of the keys that the plug-in leaves
        int height;
        int least_width;
    };

    // Without a size for the content there is only the bar. Null without a display.
    static std::unique_ptr<FrameWindow> Open(const std::string& title, const Bar& bar, WindowSize content);
    ~FrameWindow();
    FrameWindow(const FrameWindow&) = delete;

    NativeHandle Content() const { return content_; }

    // False when the window manager has other wishes.
    bool ResizeContent(WindowSize size);

    // Paints, and handles what happens, until this time of steady_us(). False when the user has closed the
    // window.
    bool Run(int64_t until_us);

private:
    FrameWindow(_XDisplay* display, const Bar& bar);
    void Create(const std::string& title, WindowSize content);
    void HandleEvents();
    void HandleEvent(_XEvent& event);
    void HandleButton(const _XEvent& event);
    void HandleKey(_XEvent& event);
    void ForgetLostKey();
    void FollowSize(WindowSize size);
    void Paint();

    _XDisplay* display_;
    std::unique_ptr<X11ErrorGuard> errors_;
    platform::Poller poller_;
    const Bar bar_;

    NativeHandle window_ = 0;
    NativeHandle content_ = 0;
    WindowSize size_; // of the whole window
    std::vector<uint32_t> pixels_; // of the bar
    PBufferWindow view_;
    bool is_exposed_ = false; // the screen has lost something
    unsigned held_key_ = 0; // it repeats itself while it is down
    bool is_closed_ = false;
};
