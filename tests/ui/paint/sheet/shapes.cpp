#include "ui/paint/shapes.h"

#include "tests/ui/paint/sheet/sheet.h"
#include "ui/paint/gradient.h"
#include "ui/paint/lines.h"

#include <cmath>
#include <vector>

namespace {

struct Palette {
    uint32_t ground, ink, accent;
};
constexpr Palette dark{0xFF2F2F2F, 0xFFE0E0E0, 0xFFFF8E00};
constexpr Palette light{0xFFEBEBEB, 0xFF202020, 0xFF0A6CB0};

// Draws the same shape eight times side by side, each one moved right and down by another eighth of a pixel.
template <typename Draw> void row_of_eight(float left, float top, Draw draw)
{
    for (int i = 0; i < 8; i++) {
        const float fraction = static_cast<float>(i) / 8;
        draw(PPoint{left + static_cast<float>(i) * 30 + fraction, top + fraction});
    }
}

void paint_round_shapes(const PBufferWindow& view, const Palette& colors, float left)
{
    row_of_eight(left + 20, 20,
        [&](PPoint center) { buffer_draw_disc(view, FillMode::blend, colors.ink, center, 10); });
    row_of_eight(left + 20, 50,
        [&](PPoint center) { buffer_draw_ring(view, FillMode::blend, colors.ink, center, 10, 1); });
    row_of_eight(left + 20, 80,
        [&](PPoint center) { buffer_draw_ring(view, FillMode::blend, colors.accent, center, 10, 3.5f); });
    row_of_eight(left + 20, 110, [&](PPoint center) {
        const float middle = center.x + center.y;
        buffer_draw_ring(view, FillMode::blend,
            {DiagonalGradient::x_plus_y, middle - 10, 0xFFFFFFFF, middle + 10, 0xFF000000}, center, 10, 2);
    });
    row_of_eight(left + 20, 140, [&](PPoint center) { buffer_draw_ball(view, colors.accent, center, 9); });
    for (int i = 0; i < 8; i++)
        buffer_draw_disc(view, FillMode::blend, colors.ink, {left + 20 + static_cast<float>(i) * 30, 170},
            1 + static_cast<float>(i) * 0.5f);
}

void paint_lines(const PBufferWindow& view, const Palette& colors, float left)
{
    for (int thickness = 0; thickness <= 5; thickness++) {
        const PPoint center{
            left + 300 + static_cast<float>(thickness % 3) * 65, 40 + static_cast<float>(thickness / 3) * 65};
        for (int i = 0; i < 12; i++) {
            const float angle = static_cast<float>(i) * 0.5236f;
            const PPoint inner{center.x + 8 * std::cos(angle), center.y + 8 * std::sin(angle)};
            const PPoint outer{center.x + 30 * std::cos(angle), center.y + 30 * std::sin(angle)};
            if (thickness == 0)
                buffer_draw_line(view, FillMode::blend, colors.ink, view.clip, inner, outer);
            else
                buffer_draw_line_aa(view, colors.ink, inner, outer, thickness);
        }
    }
    for (int thickness = 1; thickness <= 5; thickness++) {
        const auto height = [&](int x) {
            return 215 + static_cast<float>(thickness) * 14 + 12 * std::sin(static_cast<float>(x) / 18);
        };
        for (int x = 0; x < 230; x++) {
            const float at = left + 10 + static_cast<float>(x);
            buffer_draw_line_aa(view, colors.accent, {at, height(x)}, {at + 1, height(x + 1)}, thickness);
        }
    }
}

void rounded_panel(const PBufferWindow& view, const Palette& colors, const PRect& rect, float radius)
{
    std::vector<uint32_t> pixels(static_cast<size_t>(rect.Width() * rect.Height()));
    PBufferWindow panel(pixels.data(), static_cast<int>(rect.Width()), static_cast<int>(rect.Height()),
        {rect.left, rect.top});
    buffer_fill_gradient(
        panel, 0xFF5A7FA0, 0xFF24405A, rect, {rect.left, rect.top}, {rect.left, rect.bottom});
    const auto round = [&](float x, float y, const PRect& corner) {
        PClipGuard clip(panel, corner);
        buffer_draw_disc(panel, FillMode::set_alpha, 0, {x, y}, radius);
        buffer_draw_ring(panel, FillMode::blend, colors.ink, {x, y}, radius, 1);
    };
    const float r = radius;
    buffer_fill_rect(
        panel, FillMode::blend, colors.ink, {rect.left + r, rect.top, rect.right - r, rect.top + 1});
    buffer_fill_rect(
        panel, FillMode::blend, colors.ink, {rect.left + r, rect.bottom - 1, rect.right - r, rect.bottom});
    buffer_fill_rect(
        panel, FillMode::blend, colors.ink, {rect.left, rect.top + r, rect.left + 1, rect.bottom - r});
    buffer_fill_rect(
        panel, FillMode::blend, colors.ink, {rect.right - 1, rect.top + r, rect.right, rect.bottom - r});
    round(rect.left + r, rect.top + r, {rect.left, rect.top, rect.left + r, rect.top + r});
    round(rect.right - r, rect.top + r, {rect.right - r, rect.top, rect.right, rect.top + r});
    round(rect.left + r, rect.bottom - r, {rect.left, rect.bottom - r, rect.left + r, rect.bottom});
    round(rect.right - r, rect.bottom - r, {rect.right - r, rect.bottom - r, rect.right, rect.bottom});
    buffer_blit(view, panel, FillMode::blend, rect);
}

void paint_areas(const PBufferWindow& view, const Palette& colors, float left)
{
    const auto box = [&](int column, int row) {
        const PPoint corner{left + 260 + static_cast<float>(column) * 75, 175 + static_cast<float>(row) * 50};
        return PRect(corner.x, corner.y, corner.x + 65, corner.y + 40);
    };
    const uint32_t see_through = (colors.accent & 0xFFFFFF) | 0x60000000;
    buffer_draw_frame(view, FillMode::copy, colors.ink, box(0, 0));
    buffer_fill_hatched(view, FillMode::blend, see_through, Hatching::narrow, box(1, 0));
    buffer_fill_hatched(view, FillMode::blend, see_through, Hatching::wide, box(2, 0));

    const PRect level = box(0, 1), upright = box(1, 1), slanted = box(2, 1);
    buffer_fill_gradient(view, colors.accent, colors.ground, level, {level.left, 0}, {level.right, 0});
    buffer_fill_gradient(view, 0x00FFFFFF, 0xC0FFFFFF, upright, {0, upright.top}, {0, upright.bottom});
    buffer_fill_gradient(view, colors.accent, 0xFF000000, slanted, {slanted.left, slanted.top},
        {slanted.right, slanted.bottom});

    rounded_panel(view, colors, box(0, 2), 6);
    rounded_panel(view, colors, box(1, 2), 12);
    rounded_panel(view, colors, box(2, 2), 20);

    // A shaded bar whose ends are rounded in its own colours.
    const PRect bar = box(0, 3).MovedBy(20, 0);
    buffer_fill_gradient(view, 0xFF8080A0, 0xFF303050, {bar.left, bar.top, bar.left + 140, bar.bottom},
        {0, bar.top}, {0, bar.bottom});
    buffer_draw_disc_sampled(view, {bar.left, bar.top + 20}, 20, 1);
    buffer_draw_disc_sampled(view, {bar.left + 140, bar.top + 20}, 20, -1);
}

}

void paint_shapes(const PBufferWindow& view)
{
    for (const bool is_dark : {true, false}) {
        const Palette& colors = is_dark ? dark : light;
        const float left = is_dark ? 0 : sheet_width / 2;
        buffer_fill_rect(view, FillMode::copy, colors.ground, {left, 0, left + sheet_width / 2, 1000});
        paint_round_shapes(view, colors, left);
        paint_lines(view, colors, left);
        paint_areas(view, colors, left);
    }
}
