#pragma once

#include "ui/paint/pixel_buffer.h"

#include <memory>
#include <string>

struct SDL_Renderer;
struct SDL_Texture;
struct SDL_Window;

// Shows a window's pixels through one of SDL's render drivers. On the user-interface thread.
class WindowRenderer {
public:
    // Null when there is no such driver or it fails. Either way SDL may have put another X window in place of
    // the first.
    static std::unique_ptr<WindowRenderer> Open(SDL_Window* window, const std::string& driver);
    ~WindowRenderer(); // before the window
    WindowRenderer(const WindowRenderer&) = delete;

    // The clip rectangle is the window. False when the pixels didn't get to the screen.
    bool Show(const PBufferWindow& pixels, const PRect& changed);

private:
    explicit WindowRenderer(SDL_Renderer* renderer) : renderer_(renderer) { }
    void DropTexture();

    SDL_Renderer* renderer_;
    SDL_Texture* texture_ = nullptr;
    PRect texture_area_;
};
