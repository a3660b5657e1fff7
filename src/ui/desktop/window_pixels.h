#pragma once

#include "ui/paint/pixel_buffer.h"

#include <memory>

struct SDL_Surface;
struct SDL_Window;

// The pixels that a window's client paints, and their way onto the screen. On the user-interface thread.
class WindowPixels {
public:
    // Keeps the pixels when they are large enough. False when there isn't enough memory: all stays as it is.
    bool Resize(int width, int height);

    // The clip rectangle is the window's size.
    PBufferWindow& View() { return view_; }

    // Puts the painted part on the screen, or all of it when the screen lost the rest.
    void Show(SDL_Window* window, const PRect& painted);
    void ShowAll() { is_screen_lost_ = true; }

private:
    struct SurfaceCloser {
        void operator()(SDL_Surface* surface) const;
    };

    std::unique_ptr<SDL_Surface, SurfaceCloser> surface_;
    PBufferWindow view_;
    bool is_screen_lost_ = true;
};
