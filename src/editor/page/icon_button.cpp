#include "editor/page/icon_button.h"

#include <cmath>
#include <utility>

IconButton::IconButton(const Look& look, Acts acts, std::function<void(IconButton&)> act)
{
    const float side = std::floor(PFontEngine::Instance().GetLineHeight() * look.rows);
    SetName(look.name);
    SetIcon({.off = look.icon,
        .toggles = acts == Acts::at_press,
        .help = look.help,
        .size = static_cast<int>(side),
        .scale = look.scale,
        .off_color = look.color,
        .on_color = look.lit_color});
    SetRoundedLook({.hover_background = UIColor::icon_hover, .radius = static_cast<uint32_t>(side / 2)});
    on.background = UIColor::icon_hover; // a coloured icon hardly changes when it is lit
    AddSizeRule(side, size_rule::fixed_width);
    AddSizeRule(side, size_rule::fixed_height);

    if (acts == Acts::at_press)
        behaviour |= button_behaviour::press_keeps_value;
    if (act)
        on_click = [this, act = std::move(act)](UIButton&) { act(*this); };
}

PPoint IconButton::TopCenter() const
{
    return {(frame.left + frame.right) / 2, frame.top};
}

void IconButton::SetLit(bool is_lit)
{
    if (light_timer_ != TimerId::none && Window())
        Window()->RemoveTimer(std::exchange(light_timer_, TimerId::none));
    SetValue(is_lit);
}

void IconButton::LightFor(int64_t duration_us)
{
    SetLit(true);
    light_timer_ = Window()->CallAfter(this, duration_us, [this] { SetValue(0); });
}
