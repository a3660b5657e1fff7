#pragma once

#include "tests/test_window.h"
#include "tests/ui/paint/canvas.h"
#include "ui/core/elements/element.h"

// A sheet is one canvas that shows many windows.

inline void copy_to_sheet(TestWindow& test, Canvas& sheet, int left, int top)
{
    test.Settle();
    const PRect shown = test.Window().GetPixelBounds();
    for (int y = 0; y < static_cast<int>(shown.Height()); ++y) {
        for (int x = 0; x < static_cast<int>(shown.Width()); ++x)
            sheet.pixels[static_cast<size_t>((top + y) * sheet.view.width + left + x)] = test.Pixel(x, y);
    }
}

inline void save_sheet(const Canvas& sheet, const std::string& png)
{
    struct Picture : UIElement {
        explicit Picture(const PBufferWindow& source) : UIElement(element_flag::draws), pixels(source) { }
        void Draw(PBufferWindow& buffer) override { buffer_blit(buffer, pixels, FillMode::copy, frame); }

        PBufferWindow pixels;
    };
    TestWindow whole(sheet.view.width, sheet.view.height);
    whole.Window().SetRootElement(std::make_unique<Picture>(sheet.view));
    whole.SavePicture(png);
}
