#include "framework/color.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

TEST(Color, BlendsByAlphaOver256AndKeepsTheBasesAlpha)
{
    EXPECT_EQ(blend_color(0xFF000000, 0xFFFFFFFF), 0xFFFEFEFE);
    EXPECT_EQ(blend_color(0x12345678, 0x00FFFFFF), 0x12345678);
    EXPECT_EQ(blend_color(0x80FF00FF, 0x8000FF00), 0x807F7F7F);

    for (uint32_t base = 0; base < 256; base += 5) {
        for (uint32_t over = 0; over < 256; over += 5) {
            for (uint32_t alpha = 0; alpha < 256; alpha++) {
                const uint32_t mixed = (over * alpha + base * (256 - alpha)) >> 8;
                ASSERT_EQ(blend_color(base * 0x010101, alpha << 24 | over * 0x010101), mixed * 0x010101);
            }
        }
    }
}

TEST(Color, ConvertsToHsvAndBack)
{
    const struct {
        uint32_t color;
        hsv_color hsv;
    } cases[] = {
        {0xFFFF0000, {0, 255, 255}},
        {0xFF0000FF, {170, 255, 255}},
        {0xFF00FFFF, {127, 255, 255}},
        {0xFF646464, {0, 0, 100}},
        {0xFF000000, {0, 0, 0}},
        {0xFFFF0001, {254, 255, 255}},
    };
    for (const auto& [color, hsv] : cases)
        EXPECT_EQ(rgb_to_hsv(color), hsv) << std::hex << color;

    EXPECT_EQ(hsv_to_rgb({255, 255, 255}), 0xFFFF0000);
    EXPECT_EQ(hsv_to_rgb({0, 80, 206}), 0xFFCE8D8D);
    EXPECT_EQ(hsv_to_rgb({99, 0, 7}, 0x20), 0x20070707u);
    const uint32_t sextants[] = {0xFFFFFE00, 0xFF00FF00, 0xFF00FFFE, 0xFF0000FF, 0xFFFE00FF, 0xFFFF0000};
    for (int i = 0; i < 6; i++) {
        const uint32_t color = hsv_to_rgb({static_cast<uint8_t>((i + 1) * 42.5), 255, 255});
        for (int shift = 0; shift < 32; shift += 8)
            EXPECT_NEAR(color >> shift & 0xFF, sextants[i] >> shift & 0xFF, 4) << i;
    }
}

TEST(Color, ShiftsSaturationAndHue)
{
    const uint32_t red = 0x40FF0000;
    EXPECT_EQ(color_rotate_hue(red, 128), hsv_to_rgb({128, 255, 255}, 0x40));
    EXPECT_EQ(color_rotate_hue(red, -1), hsv_to_rgb({255, 255, 255}, 0x40));

    const uint32_t pale = hsv_to_rgb({0, 200, 255});
    EXPECT_EQ(color_add_saturation(pale, 100), 0xFFFF0000);
    EXPECT_EQ(color_add_saturation(pale, std::numeric_limits<int>::max()), 0xFFFF0000);
    EXPECT_EQ(color_add_saturation(pale, -1000), 0xFFFFFFFF);
}

TEST(Color, ConvertsToOklch)
{
    const ui_hcl_color black = argb_to_oklch(0x80000000);
    EXPECT_EQ(black.lightness, 0);
    EXPECT_EQ(black.chroma, 0);
    EXPECT_NEAR(black.alpha, 0.50196, 1e-5);

    const ui_hcl_color soft_red = argb_to_oklch(0xFFCE8D8D);
    EXPECT_NEAR(soft_red.hue, ui_hcl_color().hue, 1e-3);
    EXPECT_NEAR(soft_red.chroma, ui_hcl_color().chroma, 1e-6);
    EXPECT_NEAR(soft_red.lightness, ui_hcl_color().lightness, 1e-6);

    float darker = -1;
    for (uint32_t level = 0; level < 256; level++) {
        const ui_hcl_color grey = argb_to_oklch(0xFF000000 | level * 0x010101);
        EXPECT_LT(grey.chroma, 1e-3);
        EXPECT_GT(grey.lightness, darker);
        darker = grey.lightness;
    }
}

TEST(Color, ComesBackFromOklchWithinOneStep)
{
    for (uint32_t rgb = 0; rgb < 0x1000000; rgb += 997) {
        const ui_hcl_color color = argb_to_oklch(0xFF000000 | rgb);
        const uint32_t back = oklch_to_argb(color.hue, color.chroma, color.lightness, color.alpha);
        ASSERT_EQ(back >> 24, 255u);
        for (int shift = 0; shift < 24; shift += 8)
            ASSERT_NEAR(back >> shift & 0xFF, rgb >> shift & 0xFF, 1) << std::hex << rgb;
    }
}

TEST(Color, ClipsWhatSrgbCannotShow)
{
    EXPECT_EQ(oklch_to_argb(30, 0.4f, 0.7f, 1), 0xFFFF0000);
    EXPECT_EQ(oklch_to_argb(77, 0.4f, 0, 1), 0xFF000000);
    const float odd[] = {std::nanf(""), INFINITY, -INFINITY, 1e30f};
    for (float value : odd) {
        for (int i = 0; i < 4; i++)
            oklch_to_argb(
                i == 0 ? value : 30, i == 1 ? value : 0.1f, i == 2 ? value : 0.5f, i == 3 ? value : 1);
    }
    EXPECT_EQ(oklch_to_argb(0, 0, 0, 7) >> 24, 255u);
}
