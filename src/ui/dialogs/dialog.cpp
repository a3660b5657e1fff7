#include "ui/dialogs/dialog.h"

#include "ui/dialogs/dialog_parts.h"
#include "ui/widgets/scrolling/scroll_group.h"

#include <cmath>

namespace {

constexpr float tail_length = 12;

void add_buttons(UIWindowBase& window, UIElement& panel, const DialogOptions& options)
{
    auto closing_after = [&window](std::function<void()> action) {
        return [&window, action = std::move(action)](UIButton& button) {
            const LayerId layer = window.FindLayerContaining(&button);
            if (action)
                action();
            window.RemoveLayer(layer);
        };
    };
    UIElement& row = add_button_row(panel);
    if (options.has_cancel)
        add_dialog_button(row, "Cancel", closing_after(nullptr));
    if (options.has_ok)
        add_dialog_button(row, "OK", closing_after(options.on_ok));
}

void give_tail(UIBubbleLayer& panel, TailSide side, const DialogOptions& options)
{
    const float beside_top = options.title.empty() ? 10 : 2;
    // In the order of TailSide
    const Insets paddings[] = {
        {26, beside_top, 10, 10}, {10, 22, 10, 10}, {10, beside_top, 26, 10}, {10, 10, 10, 22}};
    panel.tail_side = side;
    panel.tail_margin = tail_length;
    panel.tail_fraction = options.tail_in_middle ? 0.5f : 0;
    panel.padding = paddings[static_cast<size_t>(side)];
    panel.LayoutAtSize();
}

// The middle of the target's side that the tail touches.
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

// Whether the panel lies inside the window when its tail touches the target.
bool has_room(const UIBubbleLayer& panel, const PRect& target, const PRect& bounds)
{
    switch (panel.tail_side) {
    case TailSide::left:
        return target.right + panel.frame.Width() <= bounds.right;
    case TailSide::top:
        return target.bottom + panel.frame.Height() <= bounds.bottom;
    case TailSide::right:
        return target.left >= panel.frame.Width();
    default:
        return target.top >= panel.frame.Height();
    }
}

// On the side that the options ask for, else on the opposite one. With room on neither the panel covers its
// target, and gets no tail.
void give_tail_where_there_is_room(
    UIBubbleLayer& panel, const DialogOptions& options, const PRect& target, const PRect& bounds)
{
    const Insets without_tail = panel.padding;
    const auto opposite = static_cast<TailSide>((static_cast<int>(options.tail) + 2) % 4);
    for (TailSide side : {options.tail, opposite}) {
        give_tail(panel, side, options);
        if (has_room(panel, target, bounds))
            return;
    }
    panel.tail_side = TailSide::none;
    panel.tail_margin = 0;
    panel.padding = without_tail;
    panel.LayoutAtSize();
}

// Puts a scroll group in the content's place, no larger than the room.
void make_scrolling(UIElement& content, float wanted_width, PPoint room)
{
    using namespace scroll_group_flag;
    using Direction = UIScrollbar::Direction;
    UIElement& holder = *content.Parent();
    const int index = holder.IndexOfChild(&content);
    const float bar = UIScrollbar("", Direction::vertical, nullptr).Thickness();
    const bool is_too_wide = content.limits.min_width + bar > room.x;
    const float wanted_height = content.frame.Height() + (is_too_wide ? bar : 0);

    auto group = std::make_unique<UIScrollGroup>(frame_mode | content_fills_width | takes_wheel, "dialog",
        is_too_wide ? HorizontalBar::bottom : HorizontalBar::none,
        wanted_height > room.y ? VerticalBar::right : VerticalBar::none, holder.RemoveChild(&content));
    group->AddSizeRule(std::min(wanted_width + bar, room.x), size_rule::fixed_width);
    group->AddSizeRule(std::min(wanted_height, room.y), size_rule::fixed_height);
    holder.AddChild(std::move(group), index);
}

// For a panel that is laid out. Content that makes it larger than the window shrinks as far as it allows,
// and scrolls when that isn't enough.
void fit_into_window(UIElement& panel, UIElement& content, const PRect& bounds)
{
    const PPoint spare = {bounds.Width() - panel.frame.Width(), bounds.Height() - panel.frame.Height()};
    if (spare.x >= 0 && spare.y >= 0)
        return;
    const float wanted_width = content.frame.Width();
    const PPoint room = {wanted_width + spare.x, content.frame.Height() + spare.y};
    if (room.x <= 0 || room.y <= 0)
        return;

    content.LayoutAtSize(std::min(wanted_width, room.x), std::min(content.frame.Height(), room.y));
    if (content.frame.Width() <= room.x && content.frame.Height() <= room.y) {
        content.AddSizeRule(content.frame.Width(), size_rule::fixed_width);
        content.declared_limits.max_height = std::min(content.declared_limits.max_height, room.y);
    } else {
        make_scrolling(content, wanted_width, room);
    }
    panel.LayoutAtSize();
}

// Sizes the panel, and gives its top left corner.
PPoint place(UIBubbleLayer& panel, UIElement* content, const DialogOptions& options, const PRect& bounds)
{
    const PRect target = options.target.IsValid() ? options.target : bounds;
    if (options.tail == TailSide::none)
        panel.LayoutAtSize();
    else
        give_tail_where_there_is_room(panel, options, target, bounds);
    if (content)
        fit_into_window(panel, *content, bounds);
    if (panel.tail_side == TailSide::none)
        return corner_for_centring(panel, target);
    return corner_for_pointing(panel, anchor_on(target, panel.tail_side), bounds);
}

}

LayerId show_dialog(UIWindowBase& window, std::unique_ptr<UIElement> content, const DialogOptions& options)
{
    std::unique_ptr<UIBubbleLayer> panel = make_dialog_panel(options.title);
    UIElement* holder = options.title.empty() ? panel.get() : panel->Add(LayoutKind::vertical);
    UIElement* shown = content.get();
    holder->AddChild(std::move(content));
    if (options.has_ok || options.has_cancel)
        add_buttons(window, *panel, options);

    const PPoint corner = place(*panel, shown, options, window.GetPixelBounds());
    return window.AddLayer(std::move(panel), {.flags = layer_kind::dialog, .at = corner});
}
