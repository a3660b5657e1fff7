#include "ui/widgets/control_frame.h"

#include "framework/color.h"
#include "tests/ui/paint/canvas.h"

#include <gtest/gtest.h>

namespace {

constexpr uint32_t ground = 0xFF000000;
constexpr uint32_t fill = 0xFF0000FF;
constexpr uint32_t edge = 0xFFFF0000;

std::vector<uint32_t> painted(const ControlFrame& look, const PRect& rect = {0, 0, 30, 20})
{
    Canvas canvas(30, 20, ground);
    paint_control_frame(canvas.view, look, rect);
    return canvas.pixels;
}

TEST(ControlFrame, DrawsItsEdgeAsWideAsAThemeMayAsk)
{
    const struct {
        int radius, asked, seen;
    } cases[] = {{0, 0, 0}, {0, 2, 2}, {0, 4, 1}, {0, 7, 1}, {5, 4, 4}, {5, -3, 1}, {1, 2, 2}};
    for (const auto& [radius, asked, seen] : cases) {
        const auto pixels =
            painted({.fill = fill, .edge_color = edge, .edge_width = asked, .radius = radius});
        const std::span row(&pixels[10 * 30], 30);
        EXPECT_EQ(std::ranges::count(row, edge), 2 * seen) << radius << " " << asked;
        EXPECT_EQ(std::ranges::count(row, fill), 30 - 2 * seen);
    }
}

TEST(ControlFrame, RoundsOnlyTheCornersAskedForAndBlendsNoPixelTwice)
{
    constexpr uint32_t glass = 0x80FFFFFF;
    const uint32_t once = fill_pixel(FillMode::blend, ground, glass);
    for (RoundCorners corners :
        {RoundCorners::none, RoundCorners::left, RoundCorners::right, RoundCorners::all}) {
        const auto pixels = painted({.fill = glass, .radius = 9999, .corners = corners});
        const bool is_all = corners == RoundCorners::all;
        EXPECT_EQ(pixels.front(), is_all || corners == RoundCorners::left ? ground : once);
        EXPECT_EQ(pixels.back(), is_all || corners == RoundCorners::right ? ground : once);
        EXPECT_EQ(std::ranges::max(pixels), once);
    }
    EXPECT_EQ(std::ranges::max(painted({.edge_color = glass, .edge_width = 4, .radius = 2})), once);
    EXPECT_EQ(painted({.fill = glass, .mode = FillMode::copy})[0], glass);
}

TEST(ControlFrame, ShadesFromTopToBottom)
{
    constexpr uint32_t grey = 0xFF808080;
    const auto faint = painted({grey, Shading::faint});
    EXPECT_EQ(faint.front(), blend_color(grey, 0x13FFFFFF));
    EXPECT_LT(faint.back(), grey);
    EXPECT_EQ(painted({grey, static_cast<Shading>(77)}), painted({grey, Shading::strong}));

    const auto glossy = painted({.fill = grey, .shading = Shading::glossy, .radius = 2, .is_pressed = true});
    EXPECT_EQ(glossy[15] & 0xFF, 230u - 16);
    EXPECT_EQ(glossy[10 * 30 + 15] & 0xFF, 166u - 16);
}

TEST(ControlFrame, LooksTheSameWhenPaintedInPiecesAndSurvivesAnyRectangle)
{
    const ControlFrame look = {0xC04080FF, Shading::medium, 0x80FFFFFF, 2, 7};
    Canvas canvas(30, 20, ground);
    for (const PRect& clip :
        {PRect(0, 0, 4, 20), PRect(4, 0, 30, 3), PRect(4, 3, 27, 20), PRect(27, 3, 30, 20)}) {
        canvas.view.clip = clip;
        paint_control_frame(canvas.view, look, {0, 0, 30, 20});
    }
    EXPECT_EQ(canvas.pixels, painted(look));

    EXPECT_EQ(painted(look, {5, 5, 5, 9}), painted({}));
    EXPECT_EQ(painted(look, {NAN, 0, 9, 9}), painted({}));
    EXPECT_NE(painted(look, {5, 5, 6, 6}), painted({}));
    EXPECT_NE(painted(look, {-1e30f, -1e30f, 1e30f, 1e30f}), painted({}));
}

} // namespace
