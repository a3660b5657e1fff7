#include "ui/core/input/layer_presses.h"

#include "ui/core/layers/popup_layers.h"
#include "ui/core/window/window_parts.h"

#include <ranges>

namespace {

constexpr HitKind as_press = {HitKind::Input::press};

StackedLayer* popup_at(const WindowParts& parts, PPoint at)
{
    StackedLayer* layer = layer_hit(parts.layers, as_press, at).layer;
    return layer && layer->IsPopup() ? layer : nullptr;
}

// A positive distance goes towards the end.
void scroll_popup(WindowParts& parts, LayerId id, float distance)
{
    if (StackedLayer* popup = parts.layers.Find(id))
        parts.layers.Move(*popup, {popup->root->frame.left, popup->root->frame.top - distance});
}

// From the top down, as far as the first layer below `modal` that isn't modal.
void close_modal_layers(LayerStack& layers, LayerId modal)
{
    const std::vector<LayerId> ids = layers.Ids();
    for (LayerId id : ids | std::views::reverse) {
        const Layer* layer = layers.Find(id);
        if (!layer || !layers.IsActive(*layer))
            continue;
        if (!layer->flags.modal && !layers.Find(modal))
            return;
        if (layer->flags.modal && layer->flags.closes_on_press_outside)
            layers.Remove(id, LayerStack::Edit::accept);
    }
}

// True when the press goes on. `hit` is the layer that it is in, if any.
bool press_outside_modal(LayerStack& layers, const Layer& modal, const Layer* hit)
{
    const LayerFlags flags = modal.flags;
    if (flags.closes_on_press_outside && !flags.closes_with_others) {
        const bool was_lowest = layers.All().front() == &modal;
        layers.Remove(modal.id, LayerStack::Edit::accept);
        return flags.passes_press_on && was_lowest;
    }
    if (hit && hit->flags.modal)
        return true;
    if (flags.closes_on_press_outside)
        close_modal_layers(layers, modal.id);
    return flags.passes_press_on;
}

void report_layer_drag(const Layer& layer, bool was_resized)
{
    if (layer.root->NearestMessageTarget()) {
        PMessage message(UIWindowBase::layer_moved);
        message.AddInt64("layer", static_cast<int64_t>(layer.id));
        layer.root->Post(message);
    }
    if (const auto on_resized = layer.on_resized; was_resized && on_resized)
        on_resized();
}

void drag_layer(WindowParts& parts, StackedLayer& layer, PPoint grip)
{
    constexpr float corner_size = 16;
    const LayerId id = layer.id;
    const PRect start = layer.Area();
    const bool resizes =
        layer.flags.resizable && grip.x >= start.right - corner_size && grip.y >= start.bottom - corner_size;
    if (!resizes && !layer.flags.movable)
        return;
    if (resizes)
        parts.window.SetCursor(CursorKind::move);

    // The drag ends when the root leaves the window, so each step has its layer.
    const WindowWaits::Handler handler(parts.waits, layer.root);
    bool has_moved = false;
    parts.waits.TrackMouseWhileDown([&](PPoint at) {
        const PPoint by = {at.x - grip.x, at.y - grip.y};
        if (resizes)
            parts.layers.Resize(
                layer, std::max(1.f, start.Width() + by.x), std::max(1.f, start.Height() + by.y));
        else
            parts.layers.Move(layer, {start.left + by.x, start.top + by.y});
        if (std::exchange(has_moved, true))
            return;
        parts.window.SetCursor(resizes ? CursorKind::move : CursorKind::hand);
        layer.root->NotifySubtree(Notice::layer_dragged);
    });

    if (!resizes && !has_moved)
        return;
    parts.window.SetCursor(CursorKind::arrow);
    if (const Layer* dragged = parts.layers.Find(id))
        report_layer_drag(*dragged, resizes);
}

}

bool popups_take_press(WindowParts& parts, PPoint at)
{
    if (!parts.layers.TopPopup())
        return false;
    const StackedLayer* popup = popup_at(parts, at);
    if (!popup) {
        parts.layers.RemovePopups();
        return true;
    }
    const int direction = popup_arrow_at(*popup, at);
    if (direction == 0)
        return false;
    parts.waits.RepeatWhileMouseDown([&parts, id = popup->id, direction](PPoint) {
        constexpr float step = 20;
        constexpr int64_t pause_us = 40'000;
        scroll_popup(parts, id, static_cast<float>(direction) * step);
        return pause_us;
    });
    return true;
}

LayerId scrolling_popup_at(const WindowParts& parts, PPoint at)
{
    const StackedLayer* popup = popup_at(parts, at);
    return popup && popup_scrolls(*popup) ? popup->id : LayerId::none;
}

void wheel_popup(WindowParts& parts, LayerId popup, const WheelEvent& notch)
{
    constexpr float pixels_per_notch = 60;
    scroll_popup(parts, popup, -notch.delta * pixels_per_notch);
    parts.hover.Deliver(notch.at, nullptr); // another row lies under the pointer now
}

UIElement* target_of_press(const WindowParts& parts, PPoint at)
{
    const LayerHit hit = layer_hit(parts.layers, as_press, at);
    const StackedLayer* popup = parts.layers.TopPopup();
    const StackedLayer* top = popup ? popup : parts.layers.TopModal();
    if (top && top != hit.layer && !top->flags.passes_press_on)
        return nullptr;
    UIElement& root = hit.layer ? *hit.layer->root : parts.layout.Root();
    UIElement* element = hit.layer ? hit.element : element_hit(root, as_press, at);
    return element ? element : &root;
}

UIElement* press_through_layers(WindowParts& parts, PPoint at, LayerDrags drags)
{
    LayerStack& layers = parts.layers;
    LayerHit hit = layer_hit(layers, as_press, at);
    if (hit.layer && hit.layer->IsPopup())
        return hit.element;

    if (const StackedLayer* modal = layers.TopModal(); modal && modal != hit.layer) {
        if (!press_outside_modal(layers, *modal, hit.layer))
            return nullptr;
        hit = layer_hit(layers, as_press, at); // closing layers runs their owners' code
    }
    if (!hit.layer)
        return element_hit(parts.layout.Root(), as_press, at);

    const LayerFlags flags = hit.layer->flags;
    if (flags.closes_on_press_inside) {
        layers.Remove(hit.layer->id, LayerStack::Edit::accept);
        return nullptr;
    }
    if (flags.raised_by_press)
        layers.Raise(*hit.layer);
    if (!hit.element && drags == LayerDrags::allowed)
        drag_layer(parts, *hit.layer, at);
    return hit.element;
}
