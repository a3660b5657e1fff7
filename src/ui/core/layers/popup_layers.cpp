#include "ui/core/layers/popup_layers.h"

#include "ui/core/elements/element.h"
#include "ui/core/window/window.h"
#include "ui/paint/theme/color_ids.h"
#include "ui/paint/theme/color_manager.h"

#include <cmath>

namespace {

constexpr float arrow_strip_height = 16;

// `direction` is -1 for up, 1 for down.
void draw_arrow(const PBufferWindow& buffer, const PRect& strip, float direction, bool has_more)
{
    const UIColorManager& colors = UIColorManager::Instance();
    buffer_fill_rect(buffer, FillMode::copy, colors.GetColor(UIColor::menu) | 0xFF000000, strip);

    constexpr float rows = 5;
    const uint32_t color = colors.GetColor(has_more ? UIColor::menu_text : UIColor::menu_disabled_text);
    const float x = std::floor((strip.left + strip.right) / 2);
    const float tip_y = std::floor((strip.top + strip.bottom + direction * rows) / 2);
    for (float row = 0; row < rows; row++) {
        const float y = tip_y - direction * row;
        buffer_fill_rect(buffer, FillMode::blend, color, {x - row, y, x + row + 1, y + 1});
    }
}

}

void fit_popup(StackedLayer& popup, const UIWindowBase& window)
{
    const PPoint corner = window.ScreenToClient({0, 0});
    const PRect monitor = window.GetMonitorFrame().MovedBy(corner.x, corner.y);
    UIElement& root = *popup.root;
    const float height = root.frame.Height();
    const float x = std::max(monitor.left, std::min(root.frame.left, monitor.right - root.frame.Width()));

    if (height <= monitor.Height()) {
        root.MoveTo(x, std::clamp(root.frame.top, monitor.top, monitor.bottom - height), Redraw::no);
        popup.popup_area = root.frame;
        return;
    }
    const float at_start = monitor.top + arrow_strip_height;
    const float at_end = monitor.bottom - arrow_strip_height - height;
    root.MoveTo(x, popup.IsPopup() ? std::clamp(root.frame.top, at_end, at_start) : at_start, Redraw::no);
    popup.popup_area = PRect(root.frame.left, monitor.top, root.frame.right, monitor.bottom);
}

bool popup_scrolls(const StackedLayer& popup)
{
    return popup.root->frame.Height() > popup.Area().Height();
}

PRect popup_sight(const StackedLayer& popup)
{
    const PRect area = popup.Area();
    const float strip = popup_scrolls(popup) ? arrow_strip_height : 0;
    return {area.left, area.top + strip, area.right, area.bottom - strip};
}

int popup_arrow_at(const StackedLayer& popup, PPoint at)
{
    const PRect sight = popup_sight(popup);
    if (!popup.Area().Contains(at) || sight.Contains(at))
        return 0;
    return at.y < sight.top ? -1 : 1;
}

void draw_popup_arrows(const StackedLayer& popup)
{
    if (!popup_scrolls(popup))
        return;
    const PRect area = popup.Area();
    const PRect sight = popup_sight(popup);
    const PRect& content = popup.root->frame;
    draw_arrow(popup.buffer, {area.left, area.top, area.right, sight.top}, -1, content.top < sight.top);
    draw_arrow(
        popup.buffer, {area.left, sight.bottom, area.right, area.bottom}, 1, content.bottom > sight.bottom);
}
