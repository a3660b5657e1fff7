#include "ui/paint/icon_names.h"

#include "tests/ui/paint/sheet/sheet.h"
#include "ui/paint/svg_icon.h"

#include <iterator>

namespace {

constexpr int main_icon_count = 45; // the first icons, which are drawn at more sizes
constexpr int columns = 11;
constexpr float cell = 45;

void draw(const PBufferWindow& view, const IconName& icon, uint32_t color, int size, PPoint corner)
{
    const PBufferWindow* picture = get_svg_icon(icon.code, color, size);
    const auto side = static_cast<float>(size);
    buffer_blit(view, *picture, FillMode::blend, {corner.x, corner.y, corner.x + side, corner.y + side});
}

void paint_half(const PBufferWindow& view, uint32_t ground, uint32_t ink, float left)
{
    buffer_fill_rect(view, FillMode::copy, ground, {left, 0, left + sheet_width / 2, 10000});

    // Draws the main icons at the sizes for text, tool bars, check boxes, main buttons and the picture under
    // the pointer.
    float top = 4;
    for (int i = 0; i < main_icon_count; i++) {
        PPoint corner{left + 6 + static_cast<float>(i % 4) * 124, top};
        for (const int size : {15, 16, 23, 27, 32}) {
            draw(view, icon_names[i], ink, size, corner);
            corner.x += static_cast<float>(size) + 2;
        }
        if (i % 4 == 3)
            top += 36;
    }
    top += 44;
    for (int i = main_icon_count; i < static_cast<int>(std::size(icon_names)); i++) {
        const int place = i - main_icon_count;
        const PPoint corner{left + 3 + static_cast<float>(place % columns) * cell,
            top + static_cast<float>(place / columns) * 26};
        draw(view, icon_names[i], ink, 16, {corner.x, corner.y + 3});
        draw(view, icon_names[i], ink, 23, {corner.x + 18, corner.y});
    }
}

}

void paint_icons(const PBufferWindow& view)
{
    paint_half(view, 0xFF2F2F2F, 0xFFFFFFFF, 0);
    paint_half(view, 0xFFEBEBEB, 0xFF303030, sheet_width / 2);
}
