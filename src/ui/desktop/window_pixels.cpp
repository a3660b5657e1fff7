#include "ui/desktop/window_pixels.h"

#include <SDL.h>

void WindowPixels::SurfaceCloser::operator()(SDL_Surface* surface) const
{
    SDL_FreeSurface(surface);
}

bool WindowPixels::Resize(int width, int height)
{
    if (width > view_.width || height > view_.height) {
        SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormat(0, width, height, 32, SDL_PIXELFORMAT_ARGB8888);
        if (!surface)
            return false;
        SDL_SetSurfaceBlendMode(surface, SDL_BLENDMODE_NONE);
        surface_.reset(surface);
        view_ = {static_cast<uint32_t*>(surface->pixels), width, height};
    }
    view_.clip = {0, 0, static_cast<float>(width), static_cast<float>(height)};
    is_screen_lost_ = true;
    return true;
}

void WindowPixels::Show(SDL_Window* window, const PRect& painted)
{
    PPixelArea area = buffer_clip_rect(view_, is_screen_lost_ ? view_.clip : painted);
    if (!area.rect.HasArea())
        return;

    // The window's memory that X shows. It is made anew after each change of size.
    SDL_Surface* screen = SDL_GetWindowSurface(window);
    SDL_Rect source{
        static_cast<int>(area.rect.left), static_cast<int>(area.rect.top), area.columns, area.rows};
    SDL_Rect shown = source;
    bool is_shown = screen && SDL_BlitSurface(surface_.get(), &source, screen, &shown) == 0
        && SDL_UpdateWindowSurfaceRects(window, &shown, 1) == 0;
    is_screen_lost_ = !is_shown;
}
