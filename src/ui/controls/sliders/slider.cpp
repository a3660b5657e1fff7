#include "ui/controls/sliders/slider.h"

#include "ui/widgets/widget_helpers.h"

namespace {

constexpr float least_width = 40;
constexpr float short_width = 100;

PString in_upper_case(std::string_view text)
{
    PString upper;
    for (const char letter : text)
        upper.AppendChar(fold_case(letter));
    return upper;
}

}

UISliderControl::UISliderControl(float width, const PString& label, const PString& format, float first_limit,
    float second_limit, const PString& left_text, const PString& right_text)
    : SliderTrack({.width = width < least_width ? usual_width : width,
        .label = label,
        .format = format,
        .first_limit = first_limit,
        .second_limit = second_limit,
        .whole_change = ui_action::began})
{
    SetEndTexts(left_text, right_text);
}

UISliderControl::UISliderControl(const PString& label)
    : UISliderControl(short_width, label, "%.0f", 0, 255, "0", "255")
{
}

void UISliderControl::SetEndTexts(const PString& left, const PString& right)
{
    ShowEndTexts(in_upper_case(left), in_upper_case(right));
}

void UISliderControl::MouseDown(const MouseEvent& press)
{
    if (!TakesPress(press))
        return;
    if (press.clicks >= 2)
        return OpenEditor();

    RunDrag([&](const ValueDrag& drag) {
        SetValue(ValueAt(ShortcutPosition(press).value_or(PositionUnder(press.at.x))));
        Report(ui_action::began);
        FollowSideways(drag, press, [&](float x) {
            SetValue(ValueAt(PositionUnder(x)));
            Report(ui_action::changed);
        });
        Report(ui_action::finished);
    });
}

void UISliderControl::CallAction(ui_action why)
{
    call_and_survive(*this, action, *this, why);
}

SliderLook UISliderControl::Look() const
{
    SliderLook look = SliderTrack::Look();
    look.kind = kind;
    look.first_hue = {.saturation = gradient_saturation, .value = gradient_value};
    return look;
}
