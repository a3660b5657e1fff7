#include "views/selectors/choice_buttons.h"

#include "framework/color.h"
#include "framework/objects/menu.h"
#include "ui/widgets/widget_helpers.h"

UIElement& add_choice_row(UIElement& column)
{
    UIElement& row = *column.Add(LayoutKind::horizontal);
    row.spacing = 0;
    return row;
}

UIButton& add_choice_button(UIElement& row, std::string_view label, std::function<void()> on_pick)
{
    UIButton& button = *row.Add<UIButton>(label, [on_pick = std::move(on_pick)](UIButton&) { on_pick(); });
    button.SetRoundedLook({});
    button.ClearSizeRules();
    button.AddFlags(element_flag::max_size_from_content);
    button.AddSizeRule(0, size_rule::pin_height);
    button.horizontal_padding = PFontEngine::Instance().GetLineHeight();
    tint_choice_button(button, true);
    return button;
}

void tint_choice_button(UIButton& button, bool is_in_scale)
{
    if (is_in_scale) {
        button.hover_background = UIColor::icon_hover;
        button.off.text = UIColor::button_text;
    } else {
        button.hover_background = blend_color(theme_color(UIColor::window_background), 0x40FF8080);
        button.off.text = color_for_theme(0xFFFF6666, 0xFFB3120F);
    }
    button.on.text = button.off.text;
    button.Invalidate();
}

UIButton& add_choice_button(UIElement& column, const LibraryChoice& choice, std::function<void()> on_pick)
{
    UIElement* row = column.ChildAt(choice.row);
    return add_choice_button(row ? *row : add_choice_row(column), choice.label, std::move(on_pick));
}

PString chosen_record(const UIMenuItem& item)
{
    return item.message ? item.message->FindCString("name") : nullptr;
}
