#include "ui/desktop/screen/monitors.h"

#include <SDL.h>

PRect monitor_at(PPoint on_screen)
{
    SDL_Point point{static_cast<int>(on_screen.x), static_cast<int>(on_screen.y)};
    SDL_Rect bounds;
    if (SDL_GetDisplayBounds(SDL_GetPointDisplayIndex(&point), &bounds) != 0) {
        SDL_Log("SDL_GetDisplayBounds failed: %s", SDL_GetError());
        bounds = {0, 0, 1920, 1200};
    }
    return {static_cast<float>(bounds.x), static_cast<float>(bounds.y),
        static_cast<float>(bounds.x + bounds.w), static_cast<float>(bounds.y + bounds.h)};
}
