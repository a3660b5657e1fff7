#include "tests/ui/controls/builders/markov_controls.h"
#include "tests/ui/widgets/sheet/sheet.h"
#include "ui/controls/builders/preference_item.h"
#include "ui/controls/builders/typed_choice.h"

namespace {

void show_markov_controls(TestWindow&, UIElement& page)
{
    static MarkovSettings settings;
    for (std::unique_ptr<UIElement>& control : build_markov_controls(settings, {}))
        page.AddChild(std::move(control));
}

void show_preferences(TestWindow&, UIElement& page)
{
    static int32_t whole = 1;
    static float real = 2;
    static PString text = "Grand [b] piano";
    const char* labels[] = {
        "On or off:", "Whole number:", "Choice:", "Real number:", "Flags:", "Formatted:", "Text:"};
    for (int kind = 0; kind < std::ssize(labels); kind++) {
        PreferenceCollectionItem item(
            nullptr, &whole, "Sheet", labels[kind], "First", 1, "Second", 2, nullptr);
        item.kind = kind;
        item.format = kind == PreferenceCollectionItem::real_number ? "%.1f s" : "%d bars";
        item.float_variable = &real;
        item.string_variable = &text;
        item.int_maximum = 16;
        item.float_maximum = 10;
        page.AddChild(item.BuildControl(PFontEngine::Instance().ScaledFontSize(9)));
    }

    UIElement& forms = add_sheet_row(page, "Narrower");
    for (const float text_sizes : {14.0f, 10.0f, 4.5f}) {
        auto* choice =
            forms.Add<UIUniversalControllerT<float>>(ChoiceMode::single, choice_style::buttons_or_menu);
        choice->caption = "Speed:";
        choice->AddValue("Half", 0.5f)->AddValue("Double", 2)->SetValue(0.5f);
        choice->AddSizeRule(PFontEngine::Instance().ScaledFontSize(text_sizes), size_rule::fixed_width);
    }
}

const SheetSection markov("markov", 420, 430, show_markov_controls);
const SheetSection preferences("preferences", 480, 250, show_preferences);

} // namespace
