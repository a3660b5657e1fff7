#include "ui/desktop/screen/window_pixels.h"

#include "ui/desktop/x11_errors.h"

#include <SDL.h>
#include <utility>

void WindowPixels::SurfaceCloser::operator()(SDL_Surface* surface) const
{
    SDL_FreeSurface(surface);
}

bool WindowPixels::Resize(int width, int height)
{
    std::lock_guard guard(mutex_);
    if (width > view_.width || height > view_.height) {
        // Without alpha: a desktop would show what lies behind a window that has it.
        SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormat(0, width, height, 32, SDL_PIXELFORMAT_XRGB8888);
        if (!surface)
            return false;
        SDL_SetSurfaceBlendMode(surface, SDL_BLENDMODE_NONE);
        if (surface_) // a busy client may not paint anew for a while
            SDL_BlitSurface(surface_.get(), nullptr, surface, nullptr);
        surface_.reset(surface);
        view_ = {static_cast<uint32_t*>(surface->pixels), width, height};
    }
    view_.clip = {0, 0, static_cast<float>(width), static_cast<float>(height)};
    is_screen_lost_ = true;
    return true;
}

void WindowPixels::Copy(const PBufferWindow& source, const PRect& area)
{
    std::lock_guard guard(mutex_);
    PPixelArea to = buffer_clip_rect(view_, buffer_clip_rect(source, area).rect);
    if (!to.rect.HasArea())
        return;
    blend_rows(buffer_clip_rect(source, to.rect), to, 255, FillMode::copy);
    copied_ = copied_.Union(to.rect);
}

void WindowPixels::Show(SDL_Window* window, const PRect& painted)
{
    std::lock_guard guard(mutex_);
    PRect changed = painted.Union(std::exchange(copied_, {}));
    PPixelArea area = buffer_clip_rect(view_, is_screen_lost_ ? view_.clip : changed);
    if (area.rect.HasArea())
        is_screen_lost_ = !(renderer_ ? renderer_->Show(view_, area.rect) : ShowOnSurface(window, area));
}

bool WindowPixels::ShowOnSurface(SDL_Window* window, const PPixelArea& area)
{
    // The window's memory that X shows. It is made anew after each change of size.
    SDL_Surface* screen = get_window_surface(window);
    SDL_Rect source{
        static_cast<int>(area.rect.left), static_cast<int>(area.rect.top), area.columns, area.rows};
    SDL_Rect shown = source;
    return screen && SDL_BlitSurface(surface_.get(), &source, screen, &shown) == 0
        && SDL_UpdateWindowSurfaceRects(window, &shown, 1) == 0;
}
