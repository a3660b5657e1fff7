#include "ui/widgets/panels/rounded_background.h"

UIRoundedBackground::UIRoundedBackground(uint32_t color)
    : UIElement({0, 0, 100, 100}, {}, element_flag::draws), body{.color = color}
{
}

UIRoundedBackground::UIRoundedBackground(uint32_t top_color, uint32_t bottom_color)
    : UIRoundedBackground(top_color)
{
    body.second_color = bottom_color;
}

void UIRoundedBackground::Draw(PBufferWindow& buffer)
{
    constexpr uint8_t bevel_alpha = 0x60;
    body.Paint(buffer, frame, bevel_alpha);
}
