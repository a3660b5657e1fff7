#include "ui/core/font_engine.h"

#include <gtest/gtest.h>

TEST(FontEngine, SharesEqualFonts)
{
    PFontEngine fonts;
    const auto font = fonts.GetFont(0, "systembold");
    EXPECT_EQ(fonts.GetFont(0, "systembold"), font);
    EXPECT_EQ(font->flags, 0);
    EXPECT_EQ(font->glyphs, fonts.GetFont(12, "Roboto", PFont::bold)->glyphs);
    EXPECT_NE(font->glyphs, fonts.GetSystemFont()->glyphs);
}

TEST(FontEngine, MeasuresTheSystemFont)
{
    PFontEngine fonts;
    const auto font = fonts.GetSystemFont();
    EXPECT_EQ(font->ascent, 12);
    EXPECT_EQ(font->descent, 3);
    EXPECT_EQ(font->gap, 2);
    EXPECT_EQ(fonts.GetLineHeight(), 23);
    EXPECT_EQ(fonts.GetCentringOffset(), 4);
}
