#include "tests/ui/widgets/sheet/sheet.h"
#include "ui/controls/colors/color_control.h"
#include "ui/paint/theme/color_manager.h"
#include "ui/widgets/buttons/button.h"

namespace {

UIColorControl& add_color(UIElement& page, uint32_t id)
{
    PFontEngine& fonts = PFontEngine::Instance();
    auto* row = page.Add<UIColorControl>(UIColorManager::Instance(), UIColorControl::Transparency::offered,
        fonts.GetLineHeight(), fonts.ScaledFontSize(11));
    row->FixHeightToPreferred();
    row->SetColor(id);
    return *row;
}

void click_into(TestWindow& test, const PRect& rect)
{
    test.Click({rect.left + 5, rect.top + 5});
}

void show_colors(TestWindow& test, UIElement& page)
{
    for (const uint32_t id : {UIColor::slider_range, UIColor::slider_background, UIColor::scrollbar_knob})
        add_color(page, id);
    const UIColorControl& opened = add_color(page, UIColor::selection_active);
    test.Settle();
    click_into(test, opened.ChildAt(2)->frame);
}

void show_transform_menu(TestWindow& test, UIElement& page)
{
    const UIColorControl& row = add_color(page, UIColor::scrollbar_knob);
    test.Settle();
    click_into(test, static_cast<UIButton*>(row.ChildAt(1))->ContentBox());
}

void show_source_menu(TestWindow& test, UIElement& page)
{
    const UIColorControl& row = add_color(page, UIColor::scrollbar_knob);
    test.Settle();
    click_into(test, static_cast<UIButton*>(row.ChildAt(0))->ContentBox());
}

void show_hovered(TestWindow& test, UIElement& page)
{
    const UIColorControl& row = add_color(page, UIColor::slider_background);
    test.Settle();
    const PRect field = static_cast<UIButton*>(row.ChildAt(0))->ContentBox();
    test.Move({field.left + 5, field.top + 5});
}

const SheetSection colors("colors", 570, 200, show_colors);
const SheetSection transform_menu("color_menu", 520, 200, show_transform_menu);
const SheetSection source_menu("color_sources", 520, 200, show_source_menu);
const SheetSection hovered("color_hovered", 570, 40, show_hovered);

}
