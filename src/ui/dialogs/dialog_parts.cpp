#include "ui/dialogs/dialog_parts.h"

#include "framework/arithmetic.h"
#include "ui/widgets/widget_helpers.h"

#include <cmath>

std::unique_ptr<UIBubbleLayer> make_dialog_panel(std::string_view title)
{
    auto panel = std::make_unique<UIBubbleLayer>(UIColor::window_background);
    set_up_dialog_panel(*panel, title);
    return panel;
}

void set_up_dialog_panel(UIBubbleLayer& panel, std::string_view title)
{
    panel.body.radius = static_cast<float>(theme_number(UIColor::popup_corner));
    panel.body.edge = RoundedBody::Edge::outline;
    panel.body.edge_color = UIColor::popup_edge;
    panel.body.edge_width = static_cast<float>(theme_number(UIColor::popup_edge_width));
    panel.tail_side = TailSide::none;
    panel.layout_kind = LayoutKind::vertical;
    panel.padding = Insets::All(10);
    if (!title.empty())
        panel.Add<UIString>(title, PFontEngine::Instance().GetRowMediumFont(), UIColor::text);
}

UIElement& add_button_row(UIElement& panel)
{
    panel.Add()->SetSizeLimits(1, 1, 2, 2);
    UIElement& row = *panel.Add(LayoutKind::horizontal);
    constexpr float takes_the_rest = 1;
    row.Add()->SetSizeLimits(1, 2000, 1, 1, takes_the_rest);
    return row;
}

void add_dialog_button(UIElement& row, std::string_view label, UIButton::Callback on_click)
{
    const int width = PFontEngine::Instance().GetTextSize("____Cancel____").width;
    UIButton* button = row.Add<UIButton>(label, std::move(on_click));
    button->AddSizeRule(static_cast<float>(width), size_rule::fixed_width);
}

PRect room_for_bubbles(const UIWindowBase& window)
{
    return window.GetPixelBounds().Union({0, 0, 200, 100});
}

void keep_within_width(UIString& text, float width)
{
    text.UpdatePreferredSize();
    if (text.preferred_width <= width)
        return;
    text.wrap_width = std::max(to_int(width), UIString::wrap_at_frame + 1);
    text.UpdatePreferredSize();
}

void fit_to_content(UIElement& panel, const PRect& room)
{
    panel.declared_limits.max_width = room.Width();
    panel.declared_limits.max_height = room.Height();
    panel.ComputeNaturalSize();
    panel.LayoutAtSize();
}

PPoint corner_inside(const UIElement& panel, PPoint wanted, const PRect& window_bounds)
{
    return {std::max(0.f, std::min(wanted.x, window_bounds.right - panel.frame.Width())),
        std::max(0.f, std::min(wanted.y, window_bounds.bottom - panel.frame.Height()))};
}

PPoint corner_for_centring(const UIElement& panel, const PRect& on)
{
    return {std::floor(on.left) + centred_in(on.Width(), panel.frame.Width()),
        std::floor(on.top) + centred_in(on.Height(), panel.frame.Height())};
}

PPoint anchor_on(const PRect& target, TailSide tail)
{
    const PPoint center = {
        std::floor((target.left + target.right) / 2), std::floor((target.top + target.bottom) / 2)};
    switch (tail) {
    case TailSide::left:
        return {target.right, center.y};
    case TailSide::top:
        return {center.x, target.bottom};
    case TailSide::right:
        return {target.left, center.y};
    default:
        return {center.x, target.top};
    }
}

bool has_room(const UIBubbleLayer& panel, const PRect& target, const PRect& window_bounds)
{
    switch (panel.tail_side) {
    case TailSide::left:
        return target.right + panel.frame.Width() <= window_bounds.right;
    case TailSide::top:
        return target.bottom + panel.frame.Height() <= window_bounds.bottom;
    case TailSide::right:
        return target.left >= panel.frame.Width();
    default:
        return target.top >= panel.frame.Height();
    }
}

PPoint corner_for_pointing(UIBubbleLayer& bubble, PPoint anchor, const PRect& window_bounds)
{
    const PPoint tip = bubble.GetTailPoint();
    const PPoint wanted = {std::floor(anchor.x) - tip.x, std::floor(anchor.y) - tip.y};
    const PPoint corner = corner_inside(bubble, wanted, window_bounds);
    bubble.PointTailAtX(wanted.x - corner.x);
    bubble.PointTailAtY(wanted.y - corner.y);
    return corner;
}
