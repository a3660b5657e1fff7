#include "tests/ui/core/probe.h"

#include <gtest/gtest.h>

namespace {

constexpr int64_t delay_us = 512'000;

struct ThreadsHelp : testing::Test, ProbedWindow {
    struct Display : HelpDisplay {
        explicit Display(ThreadsHelp& owner) : test(owner) { }

        LayerId ShowBubble(const PString& text, std::unique_ptr<UIElement> content, PPoint at) override
        {
            test.shown.Add((content ? content->Name() : text).CStr(), at);
            return test.AddLayer("help", {at.x, at.y, at.x + 50, at.y + 20}, layer_kind::help);
        }
        void ShowStatus(const PString& text) override
        {
            test.shown.Add(std::string("status ") + text.CStr());
        }

        ThreadsHelp& test;
    };

    ThreadsHelp()
    {
        button->SetText("Plays");
        window.SetHelpDisplay(std::make_unique<Display>(*this));
        window.SetHelpMode(HelpMode::bubble);
        UIWindowBase::SetHelpDelayMode(HelpDelay::medium);
    }

    std::string RestAt(PPoint at)
    {
        test.Move(at);
        test.Advance(delay_us);
        return shown.Take();
    }

    ProbeLog shown;
    Probe* button = Add("button", {0, 0, 200, 100}, Probe::hoverable);
};

TEST_F(ThreadsHelp, ComesWhenThePointerHasRestedAndGoesWhenItMovesAway)
{
    test.Move({9, 10});
    test.Advance(delay_us - 1);
    EXPECT_EQ(RestAt({10, 10}), "Plays 26,26");
    EXPECT_EQ(RestAt({30, 10}), "");
    EXPECT_EQ(LayerNames(), "help");

    EXPECT_EQ(RestAt({50, 10}), "");
    EXPECT_EQ(LayerNames(), "");
    EXPECT_EQ(RestAt({300, 10}), "");
    EXPECT_EQ(RestAt({50, 10}), "Plays 66,26");
}

TEST_F(ThreadsHelp, ComesForNothingThatSlidesUnderTheRestingPointer)
{
    Probe* row = Add("row", {0, 100, 200, 200}, Probe::hoverable);
    row->SetText("Chooses");
    test.Move({10, 10});
    button->MoveTo(0, 200, Redraw::yes);
    row->MoveTo(0, 0, Redraw::yes);
    EXPECT_EQ(RestAt({10, 10}), "");
    EXPECT_EQ(RestAt({11, 10}), "Chooses 27,26");

    test.Move({10, 210});
    window.AddGlide(button, [this](int64_t) {
        button->Invalidate();
        return false;
    });
    EXPECT_EQ(RestAt({10, 210}), "") << "it has scrolled inside";
}

TEST_F(ThreadsHelp, AnOwnerMayOfferAnElementOrDeleteItself)
{
    button->on_help = [&](UIElement& self, PPoint) {
        self.SetHelpElement(std::make_unique<Probe>(log, "picture", PRect(0, 0, 9, 9)));
    };
    EXPECT_EQ(RestAt({10, 10}), "picture 26,26");

    window.HideHelp();
    button->on_help = [&](UIElement& self, PPoint) { test.Root().DeleteChild(&self); };
    EXPECT_EQ(RestAt({11, 10}), "");
}

TEST_F(ThreadsHelp, OnlyTheElementsOfAModalLayerOfferHelp)
{
    RootOf(AddLayer("dialog", {300, 0, 400, 100}, layer_kind::panel)).SetText("Asks");
    EXPECT_EQ(RestAt({10, 10}), "");
    EXPECT_EQ(RestAt({310, 10}), "Asks 326,26");
}

TEST_F(ThreadsHelp, StaysAwayDuringADragAndWhileSuppressed)
{
    button->on_press = [&](UIElement&, const MouseEvent&) { window.TrackMouseWhileDown([](PPoint) {}); };
    test.Press({10, 10});
    EXPECT_EQ(RestAt({11, 10}), "");
    test.Release();

    window.SuppressHelp();
    EXPECT_EQ(RestAt({12, 10}), "");
    window.AllowHelp();
    EXPECT_EQ(RestAt({13, 10}), "Plays 29,26");
}

TEST_F(ThreadsHelp, AnotherModeTakesTheBubbleAway)
{
    RestAt({10, 10});
    window.SetHelpMode(HelpMode::off);
    EXPECT_EQ(RestAt({11, 10}), "");
    EXPECT_EQ(LayerNames(), "");

    window.SetHelpMode(HelpMode::status_line);
    EXPECT_EQ(RestAt({12, 10}), "status Plays");
}

}
