#include "tests/ui/widgets/sheet/sheet.h"
#include "ui/widgets/texts/label_group.h"
#include "ui/widgets/texts/text_control.h"
#include "ui/widgets/texts/url_string.h"

namespace {

void show_strings(UIElement& page)
{
    UIElement& states = add_sheet_row(page, "String");
    states.Add<UIString>("Plain");
    states.Add<UIString>("[b]Bold[/b] and ['chck'] icon");
    states.Add<UIString>("Blues [m]")->SetPlain(true);
    states.Add<UIString>("Disabled")->SetEnabled(false);
    states.Add<UIString>("Hovered")->MouseOver({}, Hover::entered, nullptr);
    states.Add<UIString>("On a ground")->background_color = 0x60808080;

    using enum UIString::Effect;
    UIElement& effects = add_sheet_row(page, "Effects");
    for (auto [name, effect] : {std::pair{"Shadow on light", shadow_on_light}, {"Outline", outline},
             {"Drop shadow", drop_shadow}, {"Wide outline", wide_outline}}) {
        UIString* text =
            effects.Add<UIString>(name, nullptr, effect == shadow_on_light ? 0xFF787878 : 0xFFFFC040);
        text->effect = effect;
        text->effect_color = effect == shadow_on_light ? 0xFFFFFFFF : 0xFF604000;
    }

    UIElement& links = add_sheet_row(page, "Link");
    links.Add<UIURLString>("At rest");
    links.Add<UIURLString>("Disabled")->SetEnabled(false);
    links.Add<UIURLString>("Hovered")->MouseOver({}, Hover::entered, nullptr);
    for (UIElement* link : links.Children())
        link->size_mode = size_exact;
}

UITextControl& add_field(
    UIElement& parent, const char* label, const char* text, TextFieldOptions options = {})
{
    UITextControl* field = parent.Add<UITextControl>(label, options);
    field->SetText(text);
    field->size_mode = 1;
    return *field;
}

void show_texts(TestWindow& test, UIElement& page)
{
    show_strings(page);

    UIElement& fields = add_sheet_row(page, "Field");
    add_field(fields, "Name", "Verse [b]");
    UITextControl& edited = add_field(fields, "Edited", "Verse [b]");
    add_field(fields, "Off", "Verse").SetEnabled(false);
    UIElement& more = add_sheet_row(page, "");
    add_field(more, "Bare", "No border", {.has_border = false});
    add_field(more, "Narrow", "A name that is much too long for its field");
    add_field(more, "Above", "Chorus", {.label_above = true});

    for (const char* caption : {"Font", "Folder of presets"}) {
        auto field = std::make_unique<UITextControl>("");
        field->SetText("Aligned");
        page.Add<UILabelGroup>(UILabelGroup::aligned, caption, std::move(field));
    }
    page.Add<UILabelGroup>(
            UILabelGroup::aligned, "Disabled", std::make_unique<UIString>("A string as control"))
        ->SetEnabled(false);
    test.Settle();
    edited.BeginEditing();
}

const SheetSection section("texts", 520, 275, show_texts);

}
