#include "ui/widgets/texts/text_placing.h"

#include "ui/widgets/widget_helpers.h"

#include <cmath>

float text_top(const PStyledText& text, TextHeight height)
{
    return height == TextHeight::row ? PFontEngine::Instance().GetCentringOffset(text.Font().get()) : 0;
}

float top_on_baseline(const PStyledText& text)
{
    PFontEngine& fonts = PFontEngine::Instance();
    return fonts.GetCentringOffset()
        + static_cast<float>(fonts.GetSystemFont()->ascent - text.Font()->ascent);
}

float top_in_middle(float box_height, float text_height)
{
    return std::floor((box_height - text_height + 1) / 2);
}

PPoint text_extent(PStyledText& text, TextHeight height)
{
    const PTextSize size = text.GetSize();
    const auto text_height = static_cast<float>(size.height);
    return {static_cast<float>(size.width),
        height == TextHeight::row ? text_row_height(text.Font().get(), text_height) : text_height};
}

PRect scrolled_frame(const UIElement& element)
{
    const ui_scroll_info* scroll = element.SourceScrollInfo();
    if (!scroll || element.HasFlag(element_flag::scroll_places_content))
        return element.frame;
    return element.frame.MovedBy(
        -std::floor(scroll->offset.x + 0.499f), -std::floor(scroll->offset.y + 0.499f));
}

uint32_t resolve_hover_color(uint32_t hover_color)
{
    constexpr uint32_t default_on_light = 0xFF0B57D0;
    return hover_color == default_hover_color ? color_for_theme(hover_color, default_on_light)
                                              : theme_color(hover_color);
}
