#include "ui/paint/svg_icon.h"

#include "framework/fourcc.h"
#include "ui/paint/icon_names.h"
#include "ui/paint/text/font_engine.h"
#include "ui/paint/theme/color_manager.h"

#include <gtest/gtest.h>

#include <set>
#include <thread>

TEST(SvgIcon, DrawsEveryCode)
{
    std::set<uint32_t> codes;
    for (const IconName& icon : icon_names) {
        EXPECT_TRUE(codes.insert(icon.code).second) << icon.name << " has a code of another one";
        const PBufferWindow* picture = get_svg_icon(icon.code, 0xFF102030, 16);
        ASSERT_TRUE(picture) << icon.name;
        ASSERT_EQ(picture->Area(), PRect(0, 0, 16, 16)) << icon.name;
        int ink = 0;
        for (int i = 0; i < 256; i++) {
            EXPECT_EQ(picture->pixels[i] & 0xFFFFFF, 0x102030u) << icon.name;
            ink += picture->pixels[i] >> 24 > 128;
        }
        EXPECT_GE(ink, 6) << icon.name;
    }
}

TEST(SvgIcon, KeepsEachPicture)
{
    const uint32_t dice = fourcc("dice");
    const PBufferWindow* white = get_svg_icon(dice, 0xFFFFFFFF, 16);
    EXPECT_EQ(get_svg_icon(dice, 0xFFFFFFFF, 16), white);
    EXPECT_EQ(get_svg_icon(dice, 0x20FFFFFF, 16), white) << "icons are opaque";
    EXPECT_NE(get_svg_icon(dice, 0xFFFFFFFF, 17), white);
    EXPECT_NE(get_svg_icon(dice, 0xFFFFFFFE, 16), white);
    EXPECT_EQ(get_svg_icon(dice, UIColor::text, 16),
        get_svg_icon(dice, UIColorManager::Instance().GetColor(UIColor::text), 16));

    EXPECT_EQ(
        get_svg_icon(dice, 0xFFFFFFFF)->height, static_cast<int>(PFontEngine::Instance().GetLineHeight()));
    EXPECT_EQ(get_svg_icon(fourcc("none"), 0xFFFFFFFF, 16), nullptr);
}

TEST(ThreadsSvgIcon, DrawsForAllAtOnce)
{
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; i++) {
        threads.emplace_back([] {
            for (int size = 1; size < 40; size++)
                EXPECT_EQ(get_svg_icon(fourcc("gear"), 0xFF123456, size)->width, size);
        });
    }
}
