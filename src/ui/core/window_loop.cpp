#include "ui/core/window_loop.h"

#include "platform/clock.h"
#include "platform/poller.h"
#include "ui/core/native_window.h"
#include "ui/core/sdl_session.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/Xlib.h>
#include <algorithm>

std::unique_ptr<WindowLoop> WindowLoop::Start()
{
    std::unique_ptr<SDLSession> session = SDLSession::Start();
    return session ? std::unique_ptr<WindowLoop>(new WindowLoop(std::move(session))) : nullptr;
}

WindowLoop::WindowLoop(std::unique_ptr<SDLSession> session)
    : session_(std::move(session)), connections_{session_->Connection()}
{
}

WindowLoop::~WindowLoop() = default;

std::shared_ptr<NativeWindow> WindowLoop::Open(NativeHandle host, int width, int height, WindowClient& client)
{
    std::shared_ptr<NativeWindow> window = NativeWindow::Open(*session_, host, width, height, client);
    if (window)
        windows_.push_back(window);
    return window;
}

void WindowLoop::Close(const std::shared_ptr<NativeWindow>& window)
{
    window->Close();
    std::erase(windows_, window);
}

void WindowLoop::Run()
{
    HandleEvents();
    int64_t now_us = platform::steady_us();
    if (windows_.empty() || now_us < next_frame_us_)
        return;
    next_frame_us_ = std::max(next_frame_us_ + frame_us, now_us);
    RunFrame();
}

int64_t WindowLoop::NextRun() const
{
    if (XEventsQueued(session_->XDisplay(), QueuedAlready) > 0)
        return 0; // they came while something else was read
    return windows_.empty() ? platform::Poller::never : next_frame_us_;
}

// Clients may open and close windows while they are called.
void WindowLoop::RunFrame()
{
    for (const std::shared_ptr<NativeWindow>& window : std::vector(windows_))
        window->RunFrame();
}

void WindowLoop::HandleEvents()
{
    SDL_Event event;
    while (SDL_PollEvent(&event)) {
        switch (event.type) {
        case SDL_SYSWMEVENT:
            HandleX11Event(event.syswm.msg->msg.x11.event);
            break;
        case SDL_KEYDOWN:
            keys_.Name(event.key.keysym.sym);
            break;
        case SDL_TEXTINPUT:
            keys_.Type(event.text.text);
            break;
        }
    }
    keys_.EndPoll(SDL_GetTicks());
}

// An event of the host's window concerns all windows in it.
void WindowLoop::HandleX11Event(const XEvent& event)
{
    for (const std::shared_ptr<NativeWindow>& window : std::vector(windows_)) {
        if (event.xany.window != window->Handle() && event.xany.window != window->Host())
            continue;
        if (event.type != KeyPress && event.type != KeyRelease) {
            window->HandleEvent(event);
            continue;
        }
        const XKeyEvent& key = event.xkey;
        RawKey raw{key.keycode, key.state, static_cast<uint32_t>(key.time), key.send_event != 0};
        if (event.type == KeyPress)
            keys_.Press(window, raw, SDL_GetTicks());
        else
            keys_.Release(*window, raw);
    }
}
