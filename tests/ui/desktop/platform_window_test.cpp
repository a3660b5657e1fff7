#include "ui/desktop/platform_window.h"

#include "framework/threads/event.h"
#include "tests/environment.h"
#include "tests/host_window.h"
#include "tests/ui/desktop/recording_client.h"
#include "tests/x_server.h"
#include "ui/desktop/ui_thread.h"

#include <X11/keysym.h>
#include <future>
#include <gtest/gtest.h>
#include <stdexcept>
#include <thread>

namespace {

// A window inside that of a host, which has the keyboard. The pointer is where it disturbs nobody.
class ThreadsPlatformWindow : public testing::Test {
protected:
    ThreadsPlatformWindow()
    {
        XServer::Start();
        XServer::Do("mousemove 5 5");
        host = std::make_unique<HostWindow>(400, 300);
        window = PlatformWindow::Open(host->Inner(), 400, 300, client);
    }
    void SetUp() override { ASSERT_TRUE(window && client.WaitForFrames(2)); }

    std::string At(int x, int y) const
    {
        return "mousemove " + std::to_string(HostWindow::left + x) + " "
            + std::to_string(HostWindow::top + y);
    }

    std::unique_ptr<HostWindow> host;
    RecordingClient client;
    std::unique_ptr<PlatformWindow> window;
};

}

TEST_F(ThreadsPlatformWindow, ShowsWhatItsClientPaints)
{
    EXPECT_EQ(host->Pixel(0, 0), 0x203040u);
    EXPECT_EQ(host->Pixel(399, 299), 0x203040u);
    EXPECT_EQ(host->Pixel(-1, 0), 0x404040u);
    client.Paint(0xff50a060);
    client.WaitForFrames(2);
    EXPECT_EQ(host->Pixel(200, 150), 0x50a060u);
}

TEST_F(ThreadsPlatformWindow, HearsPointerAndWheelAtTheRightPlace)
{
    XServer::Do(At(20, 10) + " click 1 keydown Shift_L click 3 keyup Shift_L");
    EXPECT_TRUE(client.Saw("move 20 10"));
    EXPECT_TRUE(client.Saw("press 20 10 button 1 clicks 1 modifiers 0"));
    EXPECT_TRUE(client.Saw("release 20 10"));
    EXPECT_TRUE(client.Saw("press 20 10 button 2 clicks 1 modifiers 1"));

    XServer::Do(At(399, 299) + " click 6 click 4");
    EXPECT_TRUE(client.Saw("wheel 399 299 1"));
    XServer::Do("sleep 0.02 click 5");
    EXPECT_TRUE(client.Saw("wheel 399 299 -1"));
    XServer::Do(At(-5, 10));
    EXPECT_TRUE(client.Saw("leave -5 10"));
}

TEST_F(ThreadsPlatformWindow, LimitsTheWheel)
{
    constexpr unsigned up = 4, down = 5, sideways = 6;
    host->PressButton(up, 0x70000000);
    host->PressButton(down, 0x70000000 + 11); // too soon
    host->PressButton(sideways, 0x70000000 + 20); // doesn't count
    host->PressButton(down, 0x70000000 + 21);
    EXPECT_TRUE(client.Saw("wheel 10 10 1"));
    EXPECT_TRUE(client.Saw("wheel 10 10 -1"));
    client.WaitForFrames(2);
    EXPECT_EQ(client.Lines(), std::vector<std::string>());
}

TEST_F(ThreadsPlatformWindow, FollowsADragBeyondItsEdge)
{
    XServer::Do(At(20, 10) + " mousedown 1 " + At(-60, 350));
    EXPECT_TRUE(client.Saw("press 20 10 button 1 clicks 1 modifiers 0"));
    EXPECT_TRUE(client.Saw("move -60 350"));
    EXPECT_EQ(window->GetPointer().buttons, pointer_left);
    EXPECT_EQ(window->GetPointer().at, (PPoint{-60, 350}));

    // Taking the keyboard must not end the drag.
    window->TakeKeyboard();
    XServer::Do(At(-70, 340) + " sleep 0.05 " + At(-75, 345) + " mouseup 1");
    EXPECT_TRUE(client.Saw("move -75 345"));
    EXPECT_TRUE(client.Saw("release -75 345"));
    EXPECT_EQ(window->GetPointer().buttons, 0);
}

TEST_F(ThreadsPlatformWindow, LeavesKeysThatItDoesNotUseToTheHost)
{
    client.UseKeys({'A'});
    XServer::Do(At(20, 10) + " key a key space key F5 key shift+a");
    EXPECT_TRUE(client.Saw("key 65 97 'a' 0"));
    EXPECT_TRUE(client.Saw("key 32 32 ' ' 0"));
    EXPECT_TRUE(client.Saw("key 4101 0 '' 0"));
    EXPECT_TRUE(client.Saw("key 65 97 'A' 1"));
    client.WaitForFrames(3);

    int space = host->KeyCode(XK_space);
    int f5 = host->KeyCode(XK_F5);
    int shift = host->KeyCode(XK_Shift_L);
    EXPECT_EQ(host->Keys(), (std::vector{space, -space, f5, -f5, shift, -shift}));
}

TEST_F(ThreadsPlatformWindow, BorrowsTheKeyboardWhileTextIsEdited)
{
    client.UseKeys({'X'});
    XServer::Do("key x"); // the pointer isn't over the window
    client.WaitForFrames(2);
    EXPECT_TRUE(client.Lines().empty());
    EXPECT_EQ(host->Keys().size(), 2u);

    window->TakeKeyboard();
    client.WaitForFrames(2);
    XServer::Do("key x");
    EXPECT_TRUE(client.Saw("key 88 120 'x' 0"));

    // Window managers give the keyboard to the host when the user clicks anywhere in it.
    host->TakeKeyboard();
    XServer::Do(At(20, 10) + " click 1");
    EXPECT_TRUE(client.Saw("release 20 10"));
    client.WaitForFrames(2);
    XServer::Do("mousemove 5 5 key x");
    EXPECT_TRUE(client.Saw("key 88 120 'x' 0"));

    window->ReturnKeyboard();
    client.WaitForFrames(2);
    EXPECT_EQ(host->KeyboardOwner(), host->Outer());
    XServer::Do("key x");
    EXPECT_EQ(host->Keys().size(), 4u);

    window->TakeKeyboard();
    window.reset();
    EXPECT_EQ(host->KeyboardOwner(), host->Outer());
}

TEST_F(ThreadsPlatformWindow, DragsFilesOutAndIn)
{
    XServer::Do(At(20, 10) + " mousedown 1");
    EXPECT_TRUE(client.Saw("press 20 10 button 1 clicks 1 modifiers 0"));
    std::vector<std::string> files{"/tmp/a b.mid", "/tmp/c.mid"};
    auto drag = [&] { return window->DragFilesOut(files, nullptr, 0, 0); };
    std::future<bool> is_taken = std::async(std::launch::async, drag);
    XServer::Do(At(200, 150));
    EXPECT_TRUE(client.Saw("over 200 150 /tmp/a b.mid /tmp/c.mid"));
    XServer::Do("mouseup 1");
    EXPECT_TRUE(is_taken.get());
    EXPECT_TRUE(client.Saw("dropped 200 150 /tmp/a b.mid /tmp/c.mid"));
    EXPECT_TRUE(client.Saw("release 200 150"));

    // A window that closes lets its user go.
    XServer::Do("mousedown 1");
    EXPECT_TRUE(client.Saw("press 200 150 button 1 clicks 1 modifiers 0"));
    is_taken = std::async(std::launch::async, drag);
    XServer::Do(At(210, 150));
    EXPECT_TRUE(client.Saw("over 210 150 /tmp/a b.mid /tmp/c.mid"));
    host->Destroy();
    EXPECT_FALSE(is_taken.get());
    XServer::Do("mouseup 1");
}

TEST_F(ThreadsPlatformWindow, TakesTheHostsSize)
{
    host->Resize(500, 200);
    EXPECT_TRUE(client.Saw("size 500 200"));
    client.WaitForFrames(2);
    EXPECT_EQ(host->Pixel(499, 199), 0x203040u);
    window->Resize(300, 100);
    EXPECT_TRUE(client.Saw("size 300 100"));
    client.WaitForFrames(2);
    EXPECT_EQ(host->Pixel(301, 50), 0x800000u);
    EXPECT_EQ(window->Size(), (WindowSize{300, 100}));
    window->AskForSize(200, 90);
    client.WaitForFrames(1);
    EXPECT_EQ(window->TakeAskedSize(), (WindowSize{200, 90}));
    EXPECT_EQ(window->TakeAskedSize(), std::nullopt);
    EXPECT_EQ(window->Size(), (WindowSize{300, 100}));
    window->Resize(0, -5);
    EXPECT_TRUE(client.Saw("size 1 1"));
}

TEST_F(ThreadsPlatformWindow, KeepsToItsLimitsWithoutAHost)
{
    RecordingClient own_client;
    std::unique_ptr<PlatformWindow> own = PlatformWindow::Open(0, 200, 200, own_client);
    ASSERT_TRUE(own);
    own->SetSizeLimits(-1, -1, 300, 70000);
    EXPECT_TRUE(own_client.Saw("size 200 300"));
    own->SetSizeLimits(50, 100, -1, 90);
    EXPECT_TRUE(own_client.Saw("size 100 90"));
}

TEST_F(ThreadsPlatformWindow, LeavesTheHostItsMargin)
{
    host->Resize(400, 306); // of 400 x 300
    client.WaitForFrames(3);
    EXPECT_EQ(window->Size(), (WindowSize{400, 300}));
    host->Resize(500, 406);
    EXPECT_TRUE(client.Saw("size 500 400"));
}

TEST_F(ThreadsPlatformWindow, OutlivesTheHostsWindow)
{
    host->Destroy();
    EXPECT_TRUE(client.Saw("host gone"));
    window->Resize(100, 100);
    window->TakeKeyboard();
    window.reset();
    EXPECT_FALSE(PlatformWindow::Open(host->Inner(), 400, 300, client)); // a window that isn't there any more

    HostWindow other(400, 300);
    EXPECT_TRUE(PlatformWindow::Open(other.Inner(), 400, 300, client));
}

TEST(ThreadsUIThread, SaysHonestlyThatThereIsNoDisplay)
{
    EnvironmentVariable no_display("DISPLAY", "");
    EnvironmentVariable other_driver("SDL_VIDEODRIVER", "dummy");
    RecordingClient client;
    EXPECT_FALSE(UIThread::Get());
    EXPECT_FALSE(PlatformWindow::Open(0, 100, 100, client));
}

TEST(ThreadsUIThread, RunsCallsInOrderAndReleasesWhoWaits)
{
    XServer::Start();
    std::shared_ptr<UIThread> thread = UIThread::Get();
    ASSERT_TRUE(thread);
    EXPECT_EQ(UIThread::Get(), thread);

    std::vector<int> order;
    thread->Post(nullptr);
    thread->Post([&] {
        order.push_back(1);
        thread->Post([&] { order.push_back(3); }); // would wait for itself if a lock were held
        EXPECT_TRUE(thread->Call([&] { order.push_back(2); }));
    });
    thread->Post([] { throw std::runtime_error("a call that fails"); });
    EXPECT_TRUE(thread->Call([] {}));
    EXPECT_TRUE(thread->Call([] {}));
    EXPECT_EQ(order, (std::vector{1, 2, 3}));
}

// Instances come and go on several threads; each time the last one ends SDL and the next one starts it.
TEST(ThreadsUIThread, StartsAndEndsWithItsUsers)
{
    XServer::Start();
    HostWindow host(400, 300);
    std::vector<std::thread> users;
    for (int user = 0; user < 4; user++) {
        users.emplace_back([&] {
            for (int round = 0; round < 5; round++) {
                RecordingClient client;
                std::unique_ptr<PlatformWindow> window = PlatformWindow::Open(host.Inner(), 50, 50, client);
                ASSERT_TRUE(window);
                EXPECT_TRUE(client.WaitForFrames(1));
            }
        });
    }
    for (std::thread& user : users)
        user.join();
}

// A client that closes its window while it is told something, the last one of the process.
TEST(ThreadsUIThread, LetsClientsCloseTheirWindowsAtAnyTime)
{
    class ClosingClient : public WindowClient {
    public:
        PRect OnFrame(PBufferWindow&) override
        {
            std::lock_guard lock(mutex);
            window.reset();
            EXPECT_FALSE(UIThread::Get()); // it is ending
            is_closed.Signal();
            return {0, 0, 50, 50};
        }
        std::mutex mutex;
        std::unique_ptr<PlatformWindow> window;
        PEvent is_closed;
    };
    XServer::Start();
    ClosingClient client;
    {
        std::lock_guard lock(client.mutex);
        client.window = PlatformWindow::Open(0, 50, 50, client);
    }
    client.is_closed.Wait();
    RecordingClient next;
    EXPECT_TRUE(PlatformWindow::Open(0, 50, 50, next));
}
