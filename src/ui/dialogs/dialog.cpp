#include "ui/dialogs/dialog.h"

#include "ui/dialogs/dialog_parts.h"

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

TailSide side_with_room(const UIBubbleLayer& panel, const PRect& target, const PRect& bounds)
{
    using enum TailSide;
    switch (panel.tail_side) {
    case left:
        return target.right + panel.frame.Width() > bounds.right ? right : left;
    case top:
        return target.bottom + panel.frame.Height() > bounds.bottom ? bottom : top;
    case right:
        return target.left < panel.frame.Width() ? left : right;
    default:
        return target.top < panel.frame.Height() ? top : bottom;
    }
}

// Sizes the panel, and gives its top left corner.
PPoint place(UIBubbleLayer& panel, const DialogOptions& options, const PRect& bounds)
{
    const PRect target = options.target.IsValid() ? options.target : bounds;
    if (options.tail == TailSide::none) {
        panel.LayoutAtSize();
        return corner_for_centring(panel, target);
    }
    give_tail(panel, options.tail, options);
    if (const TailSide side = side_with_room(panel, target, bounds); side != options.tail)
        give_tail(panel, side, options);
    return corner_for_pointing(panel, anchor_on(target, panel.tail_side), bounds);
}

}

LayerId show_dialog(UIWindowBase& window, std::unique_ptr<UIElement> content, const DialogOptions& options)
{
    std::unique_ptr<UIBubbleLayer> panel = make_dialog_panel(options.title);
    UIElement* holder = options.title.empty() ? panel.get() : panel->Add(LayoutKind::vertical);
    holder->AddChild(std::move(content));
    if (options.has_ok || options.has_cancel)
        add_buttons(window, *panel, options);

    const PPoint corner = place(*panel, options, window.GetPixelBounds());
    return window.AddLayer(std::move(panel), {.flags = layer_kind::dialog, .at = corner});
}
