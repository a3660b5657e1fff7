#include "ui/widgets/buttons/check_box.h"

UICheckBox::UICheckBox(std::string_view label, Kind kind) : UIButton(label)
{
    const bool is_radio = kind == Kind::radio;
    behaviour = is_radio ? button_behaviour::latches : button_behaviour::toggles;
    style = is_radio ? ButtonStyle::radio : ButtonStyle::check_box;
    AddFlags(element_flag::max_size_from_content | (is_radio ? element_flag::exclusive : 0));
}

UICheckBox::UICheckBox(float room_for_caption, std::string_view caption, std::optional<PMessage> to_post)
{
    message = std::move(to_post);
    behaviour = button_behaviour::toggles | button_behaviour::second_text_is_caption;
    style = ButtonStyle::captioned_check_box;
    caption_width = room_for_caption;
    AddFlags(element_flag::max_size_from_content);
    SetSecondText(caption.ends_with(':') ? PString(caption) : PString(caption) + ":");
}
