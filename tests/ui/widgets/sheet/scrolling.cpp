// Scroll bars and groups in their states, and tabs.

#include "tests/ui/widgets/sheet/sheet.h"
#include "ui/paint/shapes.h"
#include "ui/widgets/pages/tab_group.h"
#include "ui/widgets/scrolling/scroll_group.h"
#include "ui/widgets/widget_helpers.h"

namespace {

using Direction = UIScrollbar::Direction;
namespace flag = scroll_group_flag;

struct Content : UIElement {
    Content() : UIElement(element_flag::draws) { SetScrollArea({0, 0, 700, 200}, Redraw::no); }
    void Draw(PBufferWindow& buffer) override
    {
        buffer_fill_hatched(buffer, FillMode::blend, 0x30808080, Hatching::narrow, frame);
    }
};

UIScrollGroup& add_group(
    UIElement& row, ScrollGroupFlags flags, HorizontalBar horizontal, VerticalBar vertical, PPoint size)
{
    auto* group = row.Add<UIScrollGroup>(flags, "", horizontal, vertical, std::make_unique<Content>());
    group->AddSizeRule(size.x, size_rule::fixed_width);
    group->AddSizeRule(size.y, size_rule::fixed_height);
    group->corner_color = UIColor::window_background;
    group->Content()->SetScrollOffset(100, 40, Clamp::no);
    return *group;
}

UIScrollbar& add_bar(UIElement& row, float width = 160)
{
    return *add_group(row, flag::none, HorizontalBar::bottom, VerticalBar::none, {width, 20})
                .GetScrollbar(Direction::horizontal);
}

PPoint in_thumb(const UIScrollbar& bar)
{
    return {bar.GetThumbRect().left + 5, bar.GetThumbRect().top + 5};
}

void show_scrolling(TestWindow& test, UIElement& page)
{
    UIElement& states = add_sheet_row(page, "rest, hover");
    add_bar(states);
    UIScrollbar& hovered = add_bar(states);
    UIElement& held = add_sheet_row(page, "drag, off");
    UIScrollbar& dragged = add_bar(held);
    add_bar(held).SetEnabled(false);
    UIElement& zoom = add_sheet_row(page, "zoom, tiny");
    add_bar(zoom, 270).SetOptions(scrollbar_option::zoom_handles);
    add_bar(zoom, 40);
    add_bar(zoom, 20);

    UIElement& edges = add_sheet_row(page, "edges");
    for (ScrollGroupFlags edge : {flag::edge_all_around, flag::edge_but_right, flag::edge_but_bottom,
             flag::edge_left_and_top, flag::edge_at_bottom})
        add_group(edges, edge, HorizontalBar::none, VerticalBar::right, {62, 80});
    UIElement& both = add_sheet_row(page, "two, hidden");
    add_group(both, flag::edge_all_around, HorizontalBar::bottom, VerticalBar::right, {120, 90})
        .SetResizeGrip(true);
    add_group(both, flag::none, HorizontalBar::top, VerticalBar::left, {120, 90});
    UIScrollGroup& fits =
        add_group(both, flag::edge_all_around, HorizontalBar::none, VerticalBar::right, {80, 90});
    fits.Content()->SetScrollArea({0, 0, 10, 10}, Redraw::no);
    fits.GetScrollbar(Direction::vertical)->SetOptions(scrollbar_option::auto_hide);

    test.Settle();
    test.Press(in_thumb(dragged));
    hovered.MouseOver(in_thumb(hovered), Hover::entered, nullptr);
}

void show_tabs(TestWindow& test, UIElement& page)
{
    for (TabStyle style : {TabStyle::one_row, TabStyle::wrapping}) {
        auto* tabs = page.Add<UITabGroup>(style);
        for (const char* label :
            {"Quorvane", "Miscellaneous", "User Interface", "Keyboard Shortcuts", "Support"})
            tabs->AddTab(label, std::make_unique<Content>());
        tabs->SelectTab(style == TabStyle::wrapping ? 3 : 1);
    }
    UIElement& arrow = add_sheet_row(page, "arrow held");
    UIScrollbar& bar = add_bar(arrow);
    test.Settle();
    test.Press({bar.frame.right - 5, bar.frame.bottom - 5});
}

const SheetSection scrolling("scrolling", 440, 290, show_scrolling);
const SheetSection tabs("tabs", 340, 160, show_tabs);

} // namespace
