// Trees and flat lists, with what a drag shows in them.

#include "tests/ui/widgets/sheet/sheet.h"
#include "ui/widgets/buttons/check_box.h"
#include "ui/widgets/lists/list.h"
#include "ui/widgets/lists/string_item.h"
#include "ui/widgets/scrolling/scroll_group.h"

namespace {

UIList& add_tree(UIElement& row, ListFlags flags)
{
    auto made = std::make_unique<UIList>(flags);
    UIList& list = *made;
    for (const char* name : {"Basses", "Keys", "Strings"}) {
        UIListItem* group = list.AddStringItem(name);
        for (const char* phrase : {"Walking line", "A name that is too long for the list"})
            list.AddItem(std::make_unique<UIStringItem>(phrase), group);
    }
    list.SetExpanded(*list.ItemAt(3), false);
    list.SelectRange(1, 1);

    auto* group = row.Add<UIScrollGroup>(
        scroll_group_flag::edge_all_around, "", HorizontalBar::none, VerticalBar::right, std::move(made));
    const float text_size = PFontEngine::Instance().ScaledFontSize(1);
    group->AddSizeRule(14 * text_size, size_rule::fixed_width);
    group->AddSizeRule(12 * text_size, size_rule::fixed_height);
    return list;
}

void drag_over(UIList& list, int index)
{
    PMessage drag(dragged_rows);
    const PRect row = list.RowFrame(*list.ItemAt(index));
    list.MouseOver({row.left + 40, row.bottom - 2}, Hover::moved, &drag);
}

void show_lists(TestWindow& test, UIElement& page)
{
    UIElement& trees = add_sheet_row(page, "trees");
    add_tree(trees, list_flag::none);
    UIList& marked = add_tree(trees, list_flag::insertion_mark | list_flag::alternating_rows);
    UIList& hatched = add_tree(trees, list_flag::drops_into_parents);

    UIElement& others = add_sheet_row(page, "other rows");
    UIList& boxed = add_tree(others, list_flag::none);
    boxed.ItemAt(0)->boxed_expander = boxed.ItemAt(3)->boxed_expander = true;
    UIList& flat =
        add_tree(others, list_flag::flat | list_flag::alternating_rows | list_flag::insertion_mark);
    flat.Clear();
    for (float placement : {0.0f, 0.0f, 6.0f, -4.0f}) {
        auto item = std::make_unique<UIStringItem>("Ballad");
        item->SetSecondText("4 bars");
        item->second_text_placement = placement * PFontEngine::Instance().ScaledFontSize(1);
        flat.AddItem(std::move(item));
    }
    flat.SelectRange(1, 1);
    UIList& settings = add_tree(others, list_flag::none);
    settings.Clear();
    UIListItem* title = settings.AddStringItem("Playback");
    for (const char* label : {"Loop", "Host tempo"})
        settings.AddElementItem(std::make_unique<UICheckBox>(label), title);

    test.Settle();
    drag_over(marked, 2);
    drag_over(hatched, 2);
    drag_over(flat, 2);
}

const SheetSection lists("lists", 640, 330, show_lists);

} // namespace
