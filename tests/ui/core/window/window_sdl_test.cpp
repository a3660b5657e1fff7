#include "ui/core/window/window_sdl.h"

#include "framework/threads/application.h"
#include "tests/eventually.h"
#include "tests/host_window.h"
#include "tests/x_server.h"

#include <gtest/gtest.h>

TEST(ThreadsUIWindowSDL, OpensAWindowOfItsOwnThatTheUserOnlyAsksToClose)
{
    XServer::Start();
    HostWindow host(400, 300);
    PApplication application;
    std::atomic<int> requests = 0;
    {
        UIWindowSDL window("test", {200, 100}, &application);
        window.AddMessageHandler(
            UIWindowBase::quit_request,
            [](void* count, PMessage*) { return ++*static_cast<std::atomic<int>*>(count) < 0; }, &requests);
        ASSERT_TRUE(window.OpenOwnWindow({.title = "Tools", .place = PPoint{120, 90}, .is_hidden = true}));
        EXPECT_EQ(window.GetTitle(), "Tools");
        EXPECT_FALSE(window.IsEmbedded());
        EXPECT_EQ(window.GetMonitorFrame(), PRect(0, 0, 1280, 1024));
        EXPECT_EQ(window.ClientToScreen({1, 2}), (PPoint{121, 92}));
        window.Show();
        EXPECT_TRUE(eventually([&] { return host.Pixel(219, 109) == 0; })); // the first root is black

        window.PostCall([&] { window.ResizeTo(300, 150); });
        EXPECT_TRUE(eventually([&] { return window.GetPixelBounds() == PRect(0, 0, 300, 150); }));
        host.AskToClose(window.GetNativeHandle());
        EXPECT_TRUE(eventually([&] { return requests == 1; }));
        EXPECT_FALSE(window.IsHidden());
    }
    EXPECT_TRUE(eventually([&] { return host.Pixel(219, 109) == 0x800000; }));
}
