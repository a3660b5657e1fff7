#include "ui/desktop/x11_errors.h"

#include "tests/x_server.h"

#include <X11/Xlib.h>
#include <memory>

#undef None
#undef Bool
#undef Status
#include <gtest/gtest.h>

static int host_errors = 0;

static int count_error(Display*, XErrorEvent*)
{
    return ++host_errors;
}

static void provoke_error(Display* display)
{
    XMapWindow(display, 0x7fffffff);
    XSync(display, 0);
}

TEST(X11Errors, KeepsOurErrorsFromTheHostAndGivesItItsOwn)
{
    XServer::Start();
    host_errors = 0;
    Display* ours = XOpenDisplay(nullptr);
    Display* host = XOpenDisplay(nullptr);
    XErrorHandler original = XSetErrorHandler(count_error);
    {
        X11ErrorGuard guard(ConnectionNumber(ours));
        auto another = std::make_unique<X11ErrorGuard>(ConnectionNumber(ours));
        another.reset();
        provoke_error(ours);
        EXPECT_TRUE(guard.HadError());
        EXPECT_FALSE(guard.HadError());
        EXPECT_EQ(host_errors, 0);
        provoke_error(host);
        EXPECT_EQ(host_errors, 1);
        EXPECT_FALSE(guard.HadError());
    }
    EXPECT_EQ(XSetErrorHandler(original), count_error);
    XCloseDisplay(host);
    XCloseDisplay(ours);
}
