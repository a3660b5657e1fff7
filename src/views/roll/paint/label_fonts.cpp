#include "views/roll/paint/label_fonts.h"

#include "framework/arithmetic.h"
#include "framework/geometry.h"
#include "ui/paint/text/font_engine.h"

const PFont* LabelFonts::Get(ByHeight& fonts, const char* name, double row_height)
{
    constexpr size_t lowest_letters = 3;
    const size_t height = std::min(static_cast<size_t>(row_height), fonts.size() - 1);
    if (height >= lowest_letters && !fonts[height])
        fonts[height] = PFontEngine::Instance().GetFont(-static_cast<float>(height), name);
    return fonts[height].get();
}

int label_top(const PFont& font, const PRect& box)
{
    return to_int(box.top) + floor_div(to_int(box.Height()) - font.ascent - font.descent, 2);
}
