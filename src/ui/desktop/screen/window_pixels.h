#pragma once

#include "ui/desktop/screen/window_renderer.h"
#include "ui/paint/pixel_buffer.h"

#include <memory>
#include <mutex>

struct SDL_Surface;
struct SDL_Window;

// The pixels that a window's client paints, and their way onto the screen. On the user-interface thread, but
// for Copy().
class WindowPixels {
public:
    // Keeps the pixels when they are large enough. False when there isn't enough memory: all stays as it is.
    bool Resize(int width, int height);

    // The clip rectangle is the window's size.
    PBufferWindow View() const { return view_; }

    // From any thread: takes over an area of other pixels, for the next Show().
    void Copy(const PBufferWindow& source, const PRect& area);

    // Puts what was painted or copied on the screen, or everything when the screen lost the rest.
    void Show(SDL_Window* window, const PRect& painted);
    void ShowAll() { is_screen_lost_ = true; }

    // In place of the window's own surface; null goes back to that.
    void UseRenderer(std::unique_ptr<WindowRenderer> renderer) { renderer_ = std::move(renderer); }

private:
    struct SurfaceCloser {
        void operator()(SDL_Surface* surface) const;
    };

    bool ShowOnSurface(SDL_Window* window, const PPixelArea& area);

    std::mutex mutex_; // guards the next three against Copy()
    std::unique_ptr<SDL_Surface, SurfaceCloser> surface_;
    PBufferWindow view_;
    PRect copied_;

    std::unique_ptr<WindowRenderer> renderer_;
    bool is_screen_lost_ = true;
};
