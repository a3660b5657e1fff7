#include "views/roll/paint/label_fonts.h"

#include "framework/arithmetic.h"
#include "framework/geometry.h"
#include "ui/paint/text/font_engine.h"

#include <cmath>

int LabelFonts::HeightForRow(double row_height)
{
    constexpr int filled_up_to = 14;
    const int height = to_int(row_height);
    return height <= filled_up_to ? height : std::min(filled_up_to + (height - filled_up_to) / 4, largest);
}

const PFont* LabelFonts::Get(ByHeight& fonts, const char* name, int height)
{
    constexpr int smallest = 7;
    if (height < smallest)
        return nullptr;
    std::shared_ptr<PFont>& font = fonts.at(height);
    if (!font)
        font = PFontEngine::Instance().GetFont(-static_cast<float>(height), name);
    return font.get();
}

int label_top(const PFont& font, const PRect& box)
{
    constexpr float capitals_in_ascent = 0.76f;
    const auto ascent = static_cast<float>(font.ascent);
    const float baseline = box.top + (box.Height() + std::round(ascent * capitals_in_ascent)) / 2;
    return to_int(std::floor(baseline - ascent));
}
