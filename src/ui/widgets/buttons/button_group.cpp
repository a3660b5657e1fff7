#include "ui/widgets/buttons/button_group.h"

#include "ui/widgets/buttons/button.h"

#include <algorithm>
#include <cmath>

using namespace button_behaviour;

UIButtonGroup::UIButtonGroup() : UIButtonGroup(Options()) { }

UIButtonGroup::UIButtonGroup(const Options& group_options)
    : UIElement({0, 0, 400, 40}, "buttongrp", 0), options(group_options)
{
    layout_kind = LayoutKind::custom;
    spacing = 0;
}

void UIButtonGroup::SetEnabled(bool enabled)
{
    for (UIElement* child : Children())
        child->SetEnabled(enabled);
    UIElement::SetEnabled(enabled);
}

void UIButtonGroup::ApplyButtonStyle()
{
    std::vector<UIButton*> segments;
    for (UIElement* child : Children()) {
        if (auto* button = dynamic_cast<UIButton*>(child)) {
            ApplyBehaviour(*button);
            ApplyLooks(*button);
            if (button->TakesRoom())
                segments.push_back(button);
        }
    }
    for (UIButton* segment : segments) {
        const ButtonBehaviour ends = (segment == segments.front() ? first_segment : 0)
            | (segment == segments.back() ? last_segment : 0);
        segment->behaviour |= ends != 0 ? ends : middle_segment;
    }
}

void UIButtonGroup::ApplyBehaviour(UIButton& button) const
{
    if (!options.is_radio) {
        button.behaviour = (button.behaviour & press_keeps_value) | toggles;
        return;
    }
    button.behaviour = latches | (resets_text_colors ? resets_text_color : 0);
    button.AddFlags(element_flag::exclusive);
    if (shares_radio_with_siblings)
        button.AddFlags(element_flag::exclusive_among_cousins | element_flag::exclusive_among_nephews);
}

void UIButtonGroup::ApplyLooks(UIButton& button) const
{
    PFontEngine& fonts = PFontEngine::Instance();
    if (options.is_flat) {
        button.style = ButtonStyle::text;
        button.has_frame = false;
        button.off.text = UIColor::text;
        button.on.text = UIColor::selection_active;
    } else {
        button.on.background = UIColor::button_on;
        button.on.text = UIColor::text_on_active;
    }
    if (options.is_flat ? !options.has_row_font : options.is_tight)
        button.horizontal_padding = fonts.ScaledFontSize(0.5f);

    button.ClearSizeRules();
    if (options.has_row_font) {
        button.SetFont(fonts.GetRowFont());
        button.AddSizeRule(fonts.GetLineHeight(), size_rule::fixed_height);
        button.label_y_shift = -1;
    }
    button.FixSizeToPreferred();
    button.UpdatePreferredSize();
}

UIButtonGroup::Flow UIButtonGroup::FlowInto(float width) const
{
    Flow flow;
    PPoint next;
    for (UIElement* child : Children()) {
        if (!child->TakesRoom())
            continue;
        if (options.wrap != Wrap::never && next.x > 0 && next.x + child->preferred_width > width)
            next = {0, flow.height + line_spacing};
        flow.places.emplace_back(child, next);
        flow.width = std::max(flow.width, next.x + child->preferred_width);
        flow.height = std::max(flow.height, next.y + child->preferred_height);
        next.x += child->preferred_width + spacing;
    }
    return flow;
}

float UIButtonGroup::MinimumWidth(const SizeRange& children) const
{
    const float widest = children.width.largest.min;
    const float one_row = children.width.sum.min + spacing * static_cast<float>(CountLaidOutChildren() - 1);
    switch (options.wrap) {
    case Wrap::never:
        return one_row;
    case Wrap::to_half_width:
        return std::max(std::floor(one_row / 2), widest);
    default:
        return widest;
    }
}

void UIButtonGroup::ComputeNaturalSize()
{
    ApplyButtonStyle();
    const SizeRange children = GetChildrenSizeRange(Measure::where_unknown);
    const Flow flow = FlowInto(given_width_ >= 0 ? given_width_ : std::max(frame.Width(), wrap_width));
    natural_height_ = flow.height;
    limits = {flow.places.empty() ? 0 : MinimumWidth(children), declared_limits.max_width, flow.height,
        flow.height};
    preferred_width = flow.width;
    preferred_height = flow.height;
    ApplySizeRules();
}

bool UIButtonGroup::LayoutChildren(float width, float)
{
    given_width_ = width;
    const Flow flow = FlowInto(width);
    for (const auto& [child, place] : flow.places) {
        child->Invalidate();
        child->MoveTo(frame.left + place.x, frame.top + place.y, Redraw::no);
        child->ResizeTo(child->preferred_width, child->preferred_height, Redraw::no);
        if (auto* button = dynamic_cast<UIButton*>(child))
            button->shares_left_edge = place.x > 0 && spacing == 0;
    }
    return flow.height != natural_height_;
}
