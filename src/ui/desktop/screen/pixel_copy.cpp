#include "ui/desktop/screen/pixel_copy.h"

PixelCopy::PixelCopy(const PBufferWindow& source, const PRect& part)
{
    PPixelArea area = buffer_clip_rect(source, part);
    if (!area.rect.HasArea())
        return;
    area_ = area.rect;
    pixels_.reserve(static_cast<size_t>(area.columns) * static_cast<size_t>(area.rows));
    for (int row = 0; row < area.rows; row++)
        pixels_.insert(pixels_.end(), area.Row(row), area.Row(row) + area.columns);
}

PBufferWindow PixelCopy::View()
{
    return {pixels_.data(), static_cast<int>(area_.Width()), static_cast<int>(area_.Height()),
        {area_.left, area_.top}};
}
