#include "ui/desktop/native_window.h"

#include "platform/clock.h"
#include "platform/message_box.h"
#include "ui/desktop/sdl_session.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/Xlib.h>
#include <algorithm>
#include <utility>

namespace {

constexpr int largest_size = 16384;

int clamp_size(int size)
{
    return std::clamp(size, 1, largest_size);
}

// A limit below 0 is none.
int clamp_limit(float limit, int none)
{
    return limit < 0 ? none : static_cast<int>(std::clamp(limit, 1.0f, static_cast<float>(largest_size)));
}

bool is_button_held(Display* display)
{
    constexpr unsigned buttons = Button1Mask | Button2Mask | Button3Mask;
    Window root, child;
    int root_x, root_y, x, y;
    unsigned state = 0;
    XQueryPointer(display, DefaultRootWindow(display), &root, &child, &root_x, &root_y, &x, &y, &state);
    return state & buttons;
}

NativeHandle x11_window(SDL_Window* window)
{
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    return SDL_GetWindowWMInfo(window, &info) ? info.info.x11.window : 0;
}

}

std::shared_ptr<NativeWindow> NativeWindow::Open(
    SDLSession& session, NativeHandle host, int width, int height, WindowClient& client)
{
    uint32_t flags = SDL_WINDOW_HIDDEN | (host ? SDL_WINDOW_BORDERLESS : SDL_WINDOW_RESIZABLE);
    int place = host ? 0 : static_cast<int>(SDL_WINDOWPOS_CENTERED);
    SDL_Window* sdl_window =
        SDL_CreateWindow("Quorvane", place, place, clamp_size(width), clamp_size(height), flags);
    if (!sdl_window)
        return nullptr;
    std::shared_ptr<NativeWindow> window(new NativeWindow(session, sdl_window, host, client));
    refuse_extended_input(session.XDisplay(), window->handle_);
    if (!window->pixels_.Resize(window->size_.width, window->size_.height) || !window->MoveIntoHost())
        return nullptr;
    return window;
}

NativeWindow::NativeWindow(SDLSession& session, SDL_Window* window, NativeHandle host, WindowClient& client)
    : session_(session), window_(window), handle_(x11_window(window)), host_(host), client_(client),
      opened_us_(platform::steady_us()), pointer_([this](const PointerEvent& event) {
          if (window_)
              client_.OnPointer(event);
      }),
      keyboard_(session.XDisplay(), handle_, host)
{
    SDL_GetWindowSize(window, &size_.width, &size_.height);
    painted_size_ = size_;
}

// SDL_ShowWindow would wait until the window is there, but some hosts show it themselves, on the thread that
// waits for us.
bool NativeWindow::MoveIntoHost()
{
    Display* display = session_.XDisplay();
    session_.HadError(); // earlier ones
    if (host_) {
        XSelectInput(display, host_, StructureNotifyMask);
        XWindowAttributes host;
        if (!XGetWindowAttributes(display, host_, &host))
            return false;
        host_size_ = {host.width, host.height};
        XReparentWindow(display, handle_, host_, 0, 0);
    }
    XMapWindow(display, handle_);
    return !session_.HadError();
}

void NativeWindow::Close()
{
    if (!window_)
        return;
    closing_.request_stop();
    Display* display = session_.XDisplay();
    keyboard_.Return();

    // SDL waits until the window has vanished, for ever when the host has destroyed it.
    XEvent vanished{};
    vanished.xunmap = {UnmapNotify, 0, False, display, handle_, handle_, False};
    XPutBackEvent(display, &vanished);
    SDL_DestroyWindow(std::exchange(window_, nullptr));
}

void NativeWindow::Resize(int width, int height)
{
    if (!window_)
        return;
    XResizeWindow(session_.XDisplay(), handle_, clamp_size(width), clamp_size(height));
    XFlush(session_.XDisplay());
}

void NativeWindow::AskForSize(WindowSize size)
{
    if (host_)
        asked_size_ = size;
    else
        Resize(size.width, size.height);
}

void NativeWindow::SetSizeLimits(float min_width, float max_width, float min_height, float max_height)
{
    if (!window_ || host_)
        return;
    SDL_SetWindowMinimumSize(window_, 1, 1); // SDL refuses a maximum below the old minimum
    SDL_SetWindowMaximumSize(
        window_, clamp_limit(max_width, largest_size), clamp_limit(max_height, largest_size));
    SDL_SetWindowMinimumSize(window_, clamp_limit(min_width, 1), clamp_limit(min_height, 1));
}

void NativeWindow::FollowHost(int width, int height)
{
    WindowSize size{width, height};
    if (size == std::exchange(host_size_, size))
        return;
    if (IsAroundUs(size))
        host_margin_ = {width - size_.width, height - size_.height};
    else
        Resize(width - host_margin_.width, height - host_margin_.height);
}

// Some hosts keep their window a few pixels larger than ours, whatever size we have: both would grow for
// ever. They show it soon after the opening, and nobody drags an edge then.
bool NativeWindow::IsAroundUs(WindowSize host) const
{
    constexpr int64_t longest_us = 3'000'000;
    constexpr int largest_margin = 32;
    auto is_margin = [](int pixels) { return pixels >= 0 && pixels <= largest_margin; };
    return is_margin(host.width - size_.width) && is_margin(host.height - size_.height)
        && platform::steady_us() < opened_us_ + longest_us && !is_button_held(session_.XDisplay());
}

void NativeWindow::FitPixels()
{
    if (size_ == painted_size_)
        return;
    if (pixels_.Resize(size_.width, size_.height)) {
        painted_size_ = size_;
        client_.OnResize(size_.width, size_.height);
    } else if (size_ != std::exchange(refused_size_, size_)) {
        platform::show_message_box("Fatal error", "Window surface allocation failed.");
    }
}

void NativeWindow::RunFrame()
{
    if (pointer_.IsHeld() && !is_pointer_lent_)
        AskPointer();
    pointer_.ReportMove();
    SettleKeyboard();
    if (window_)
        FitPixels();
    if (!window_)
        return; // the client has closed it
    PRect painted = client_.OnFrame(pixels_.View());
    if (window_)
        pixels_.Show(window_, painted);
}
