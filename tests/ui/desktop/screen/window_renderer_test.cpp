#include "ui/desktop/screen/window_renderer.h"

#include "tests/x_server.h"
#include "ui/desktop/sdl_session.h"

#include <SDL.h>
#include <gtest/gtest.h>
#include <vector>

TEST(WindowRenderer, ShowsWhatChanged)
{
    constexpr int size = 9;
    XServer::Start();
    std::unique_ptr<SDLSession> session = SDLSession::Start();
    SDL_Window* window = SDL_CreateWindow("", 0, 0, size, size, SDL_WINDOW_HIDDEN);
    std::unique_ptr<WindowRenderer> renderer = WindowRenderer::Open(window, "software");
    ASSERT_TRUE(renderer);

    std::vector<uint32_t> memory(size * size, 0xff0000ff);
    const PBufferWindow pixels(memory.data(), size, size);
    EXPECT_TRUE(renderer->Show(pixels, pixels.Area()));
    memory.assign(size * size, 0xff50a060);
    EXPECT_TRUE(renderer->Show(pixels, {0, 0, 4, size}));

    std::vector<uint32_t> shown(size * size);
    SDL_RenderReadPixels(
        SDL_GetRenderer(window), nullptr, SDL_PIXELFORMAT_ARGB8888, shown.data(), size * sizeof(uint32_t));
    EXPECT_EQ(shown[3], 0xff50a060);
    EXPECT_EQ(shown[4], 0xff0000ff);
    renderer.reset();
    SDL_DestroyWindow(window);
}
