#include "tests/ui/core/elements/recording_host.h"

#include <gtest/gtest.h>

namespace {

struct ElementScroll : testing::Test {
    UIElement view{{0, 0, 300, 200}, "view", 0};
};

} // namespace

TEST_F(ElementScroll, OffsetsAreRoundedAndKeptInsideTheContent)
{
    EXPECT_FALSE(view.GetVisibleArea().IsValid());
    view.SetScrollArea({0, 0, 1000, 500}, Redraw::no);
    view.SetScrollOffset(900.5f, 20.4f, Clamp::no);
    EXPECT_EQ(view.ScrollInfo()->offset, (PPoint{901, 20}));
    EXPECT_EQ(view.GetVisibleArea(), PRect(700, 20, 1000, 220));

    view.ResizeTo(600, -1, Redraw::no);
    EXPECT_EQ(view.ScrollInfo()->offset.x, 400);

    view.SetScrollOffset(-50, 0, Clamp::no);
    EXPECT_EQ(view.GetVisibleArea(), PRect(0, 0, 550, 200));

    view.ScrollInfo()->margins = {60, 0, 40, 20};
    view.ScrollInfo()->scale_x = 2;
    EXPECT_EQ(view.GetVisibleArea(), PRect(0, 0, 250, 180));
}

TEST_F(ElementScroll, PlacedContentIsOnlyKeptFromPassingTheFarEdge)
{
    view.AddFlags(element_flag::scroll_places_content);
    view.SetScrollBounds({0, 0, 100, 500});
    view.SetScrollOffset(250, 30, Clamp::no);
    EXPECT_EQ(view.GetScrollPosition(), PRect(200, 0, 300, 500));
    view.ResizeTo(150, -1, Redraw::no);
    EXPECT_EQ(view.ScrollInfo()->offset.x, 50);
    view.SetScrollOffset(-20, 0, Clamp::no);
    EXPECT_EQ(view.GetScrollPosition().left, -20);
}

TEST_F(ElementScroll, AContentElementSharesItsParentsRecordExceptForBounds)
{
    UIElement* content = view.Add(PRect(0, 0, 100, 100), "", element_flag::scrolls_with_parent);
    content->SetScrollArea({0, 0, 1000, 500}, Redraw::no);
    content->SetScrollOffset(2000, 0, Clamp::yes);
    EXPECT_EQ(content->ScrollInfo(), nullptr);
    EXPECT_EQ(view.ScrollInfo()->offset.x, 900);

    content->SetScrollBounds({0, 0, 5, 5});
    EXPECT_EQ(view.ScrollInfo()->content.right, 1000);
    EXPECT_EQ(content->GetScrollPosition(), PRect(0, 0, 5, 5));
}

TEST_F(ElementScroll, BarsAreRepaintedForWhatChangedWhileTheyLive)
{
    RecordingHost host;
    UIElement* across = view.Add(PRect(0, 190, 300, 200), "", 0);
    UIElement* down = view.Add(PRect(290, 0, 300, 200), "", 0);
    view.AttachTree(&host);
    view.SetScrollArea({0, 0, 1000, 500}, Redraw::no);
    view.MakeScrollInfo().horizontal_bar = across;
    view.MakeScrollInfo().vertical_bar = down;

    view.SetScrollArea({0, 0, 1000, 500}, Redraw::yes);
    view.SetScrollOffset(-5, 0, Clamp::yes);
    EXPECT_TRUE(host.damage.empty());
    view.SetScrollArea({0, 0, 1000, 600}, Redraw::yes);
    EXPECT_EQ(host.damage, (std::vector{down->frame, view.frame}));

    view.DeleteChild(down);
    host.damage.clear();
    view.SetScrollOffset(0, 5, Clamp::yes);
    EXPECT_EQ(host.damage, std::vector{across->frame});
}
