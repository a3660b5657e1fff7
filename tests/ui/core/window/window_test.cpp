#include "tests/ui/core/probe.h"

#include <gtest/gtest.h>

namespace {

constexpr uint32_t black = 0xFF000000;
constexpr uint32_t red = 0xFFFF0000;

struct ThreadsWindow : testing::Test, ProbedWindow { };

TEST_F(ThreadsWindow, ShowsTheUnionOfTheDamageAndDrawsOnlyWhatLiesInIt)
{
    Probe* inside = Add("", {0, 0, 50, 50});
    Probe* outside = Add("", {100, 100, 150, 150});
    test.TakeDamage();
    inside->draws = outside->draws = 0;

    window.Invalidate({10, 10, 20, 20});
    window.Invalidate(PRect());
    window.Invalidate({30, 30, 40, 40});
    EXPECT_EQ(test.TakeDamage(), PRect(10, 10, 40, 40));
    EXPECT_EQ(inside->draws, 1);
    EXPECT_EQ(outside->draws, 0);
}

TEST_F(ThreadsWindow, ForgetsDamageWhileUpdatesAreOff)
{
    test.TakeDamage();
    window.DisableUpdates();
    window.DisableUpdates();
    window.EnableUpdates(UIWindowBase::Repaint::all);
    window.Invalidate({10, 10, 20, 20});
    window.EnableUpdates();
    EXPECT_FALSE(test.TakeDamage().IsValid());
}

TEST_F(ThreadsWindow, ViewportsNestAndWhatTheyCutOffIsNotHit)
{
    constexpr ElementFlags scroller = element_flag::clips_children;
    Probe* outer = Add("outer", {0, 0, 200, 200}, scroller);
    outer->viewport = {0, 0, 100, 200};
    Probe* inner = outer->Add<Probe>(log, "inner", PRect(0, 0, 200, 200), scroller);
    inner->viewport = {0, 0, 200, 100};
    Probe* content = inner->Add<Probe>(log, "content", PRect(0, 0, 200, 200));

    for (const PPoint at : {PPoint{99, 99}, PPoint{100, 50}, PPoint{50, 100}}) {
        const bool is_seen = at.x < 100 && at.y < 100;
        EXPECT_EQ(test.Pixel(static_cast<int>(at.x), static_cast<int>(at.y)), is_seen ? red : black);
        EXPECT_EQ(window.ElementAtPoint(UIWindowBase::Reach::press, at), is_seen ? content : nullptr);
    }
}

TEST_F(ThreadsWindow, AnElementThatInvalidatesItselfInDrawIsPaintedOnceATick)
{
    struct Restless : Probe {
        using Probe::Probe;
        void Draw(PBufferWindow& buffer) override
        {
            Probe::Draw(buffer);
            Invalidate();
        }
    };
    Probe* restless = test.Root().Add<Restless>(log, "", PRect(0, 0, 9, 9));
    test.Advance(50'000);
    EXPECT_EQ(restless->draws, 4);
}

TEST_F(ThreadsWindow, RefreshNowShowsWhatAHandlerHasChangedBeforeItReturns)
{
    Probe* lamp = Add("", {0, 0, 9, 9});
    test.Settle();
    test.Do([&] {
        lamp->color = 0xFF00FF00;
        lamp->Invalidate();
        log.Add(test.Pixel(1, 1) == red ? "old" : "new");
        window.RefreshNow();
        log.Add(test.Pixel(1, 1) == red ? "old" : "new");
    });
    EXPECT_EQ(log.Take(), "old; new");
}

TEST_F(ThreadsWindow, KeepsItsSizeUntilTheDesktopAgreesAndLayersFollowOnlyTheDesktopsOwnSizes)
{
    const LayerId cover = AddLayer("", {0, 0, 600, 400}, {.follows_window_size = true});
    EXPECT_FALSE(window.ResizeTo(600, 400));
    test.Root().RequestLayout({LayoutRequest::Size::fixed, 700, 500});
    test.Settle();
    EXPECT_EQ(test.desktop.asked_size, (WindowSize{700, 500}));
    EXPECT_EQ(test.Root().frame, PRect(0, 0, 600, 400));

    test.Resize(700, 500);
    EXPECT_EQ(test.Root().frame, PRect(0, 0, 700, 500));
    EXPECT_EQ(RootOf(cover).frame, PRect(0, 0, 600, 400));
    EXPECT_EQ(test.Pixel(699, 499), black);

    EXPECT_TRUE(window.ResizeTo(900, 900));
    test.Resize(800, 600);
    EXPECT_EQ(RootOf(cover).frame, PRect(0, 0, 800, 600));
}

TEST_F(ThreadsWindow, ACornerAsksForEachSizeWithinTheRootsLimits)
{
    test.Root().SetSizeLimits(500, 640, 100, 1000);
    Add("", {590, 390, 600, 400})->on_press = [&](UIElement&, const MouseEvent&) {
        window.BeginResizeTracking();
    };
    test.Press({595, 395});
    test.Move({625, 385});
    EXPECT_EQ(test.desktop.asked_size, (WindowSize{630, 390}));
    test.Move({900, 20});
    EXPECT_EQ(test.desktop.asked_size, (WindowSize{640, 100}));
    test.Release();
    EXPECT_EQ(test.desktop.cursor, CursorKind::arrow);
}

TEST_F(ThreadsWindow, TimersTickUntilTheyDeclineAndMayAddAndRemoveOthers)
{
    std::vector<int64_t> ticks;
    const TimerId doomed = window.CallAfter(nullptr, 20'000, [&] { log.Add("doomed"); });
    const TimerId ticking = window.AddTimer(nullptr, [&](int64_t elapsed_us) {
        ticks.push_back(elapsed_us);
        window.RemoveTimer(doomed);
        window.CallAfter(nullptr, 1, [&] { log.Add("added"); });
        return ticks.size() < 3;
    });
    test.Advance(1'000'000);
    EXPECT_EQ(ticks, (std::vector<int64_t>{0, 16'666, 33'332}));
    EXPECT_EQ(log.Take(), "added; added; added");
    EXPECT_FALSE(window.HasTimer(ticking));
}

TEST_F(ThreadsWindow, ForgetsEveryDescendantOfWhatIsDeleted)
{
    Probe* panel = Add("panel", {0, 0, 100, 100}, 0);
    Probe* child = panel->Add<Probe>(log, "child", PRect(0, 0, 50, 50), Probe::hoverable);
    test.Press({5, 5});
    for (Watch watch : {Watch::moves, Watch::presses, Watch::releases})
        window.AddWatcher(watch, *child);
    window.CallAfter(child, 10, [&] { log.Add("timer"); });
    window.QueueUICall(*child, [&] { log.Add("call"); });
    EXPECT_TRUE(window.HasElement(child));
    log.Take();

    test.Root().DeleteChild(panel);
    EXPECT_FALSE(window.HasElement(child));
    test.Release();
    test.Click({6, 6});
    test.Advance(100);
    EXPECT_EQ(log.Take(), "");
}

TEST_F(ThreadsWindow, AnElementMayDeleteItselfWhileItHandlesAMessage)
{
    struct Leaver : Probe {
        using Probe::Probe;
        void HandleMessage(PMessage*) override
        {
            UIWindowBase& window = *Window();
            Parent()->DeleteChild(this);
            MouseUp({});
            EXPECT_FALSE(window.Wait(0));
        }
    };
    Probe* leaver = test.Root().Add<Leaver>(log, "leaver", PRect(0, 0, 9, 9));
    window.PostCommandTo(fourcc("quit"), leaver);
    window.PostCommandTo(fourcc("quit"), leaver);
    test.Settle();
    EXPECT_EQ(log.Take(), "leaver up 0,0");
}

TEST_F(ThreadsWindow, WhileClosedItRunsCallsButPaintsNothingAndItsClockStandsStill)
{
    window.CallAfter(nullptr, 100'000, [&] { log.Add("timer"); });
    test.Advance(60'000);
    test.TakeDamage();
    test.Close();
    EXPECT_TRUE(window.IsHidden());

    window.QueueUICall([&] { log.Add("first"); });
    window.QueueUICall([&] { AddLayer("bubble", {0, 0, 9, 9}, layer_kind::message); });
    test.Advance(5'000'000);
    EXPECT_EQ(log.Take(), "first");
    EXPECT_FALSE(test.TakeDamage().IsValid());

    test.Reopen();
    EXPECT_EQ(LayerNames(), "bubble");
    EXPECT_EQ(test.TakeDamage(), PRect(0, 0, 600, 400));
    test.Advance(39'999);
    EXPECT_EQ(log.Take(), "");
    test.Advance(1);
    EXPECT_EQ(log.Take(), "timer");
}

TEST_F(ThreadsWindow, OpensAgainOnlyWhenTheOldHandlersHaveReturned)
{
    test.Do([&] {
        const bool is_answered = window.WaitForLayer(AddLayer("", {0, 0, 9, 9}, layer_kind::panel));
        log.Add(is_answered || !window.IsHidden() ? "too early" : "closed");
    });
    test.Together([&] {
        test.Close();
        test.Reopen();
    });
    EXPECT_EQ(log.Take(), "closed");
    EXPECT_FALSE(window.IsHidden());
    EXPECT_TRUE(window.Layers().empty());
}

TEST_F(ThreadsWindow, QuitFromAHandlerTakesEffectBehindIt)
{
    window.on_quit = [&] { log.Add("on_quit"); };
    Probe* button = Add("button", {0, 0, 9, 9});
    button->on_detached = [&](UIElement&) { log.Add("detached"); };
    button->on_press = [&](UIElement& self, const MouseEvent&) {
        window.Quit();
        log.Add(self.Window() ? "still there" : "gone");
    };
    test.Press({1, 1});
    EXPECT_EQ(log.Take(), "still there; on_quit; button up 1,1; detached");
    EXPECT_EQ(window.PostCommand(fourcc("late")), -1);
    EXPECT_EQ(AddLayer("", {0, 0, 9, 9}, {}), LayerId::none);
}

TEST_F(ThreadsWindow, AQuitRequestIsVotedOn)
{
    window.on_quit = [&] { log.Add("on_quit"); };
    window.AddMessageHandler(
        UIWindowBase::quit_request, [](void*, PMessage*) { return false; }, this);
    window.PostCommand(UIWindowBase::quit_request);
    test.Settle();
    EXPECT_EQ(log.Take(), "");

    window.RemoveMessageHandlers(this);
    window.PostCommand(UIWindowBase::quit_request);
    test.Settle();
    EXPECT_EQ(log.Take(), "on_quit");
}

}
