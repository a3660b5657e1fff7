#include "ui/widgets/panels/panel_marks.h"

#include "ui/paint/shapes.h"
#include "ui/widgets/widget_helpers.h"

void draw_sides(const PBufferWindow& buffer, const PRect& rect, const SideColors& colors)
{
    if (!rect.HasArea())
        return;
    const auto [left, top, right, bottom] = rect;
    auto line = [&](uint32_t color, const PRect& place) {
        buffer_fill_rect(buffer, FillMode::blend, theme_color(color), place);
    };
    line(colors.top, {left, top, right, top + 1});
    line(colors.bottom, {left, bottom - 1, right, bottom});
    line(colors.left, {left, top + 1, left + 1, bottom - 1});
    line(colors.right, {right - 1, top + 1, right, bottom - 1});
}

void draw_dotted_grip(const PBufferWindow& buffer, const UIElement& panel, const PRect& area)
{
    constexpr int rows = 5;
    const SizeLimits& limits = panel.limits;
    if (limits.min_width == limits.max_width && limits.min_height == limits.max_height)
        return;
    for (int row = 0; row < rows; ++row) {
        for (int dot = 0; dot < rows - row; ++dot) {
            const float x = area.right - 3 - static_cast<float>(2 * dot);
            const float y = area.bottom - 3 - static_cast<float>(2 * row);
            const uint32_t color = (row + dot) % 2 == 0 ? 0xA0FFFFFF : 0xA0000000;
            buffer_fill_rect(buffer, FillMode::blend, color, {x, y, x + 1, y + 1});
        }
    }
}

void draw_stripes(const PBufferWindow& buffer, uint32_t color, const PRect& area)
{
    constexpr float largest_ordinary_text = 22;
    const bool is_large = PFontEngine::Instance().ScaledFontSize(1) > largest_ordinary_text;
    buffer_fill_hatched(buffer, FillMode::blend, color, is_large ? Hatching::wide : Hatching::narrow, area);
}
