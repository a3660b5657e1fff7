// Paints boxes, menus and edit boxes in a dark and a light theme into a PNG file, to be looked at.

#include "tests/test_window.h"
#include "tests/ui/core/sheet/scenes.h"
#include "tests/ui/paint/canvas.h"
#include "ui/core/elements/element.h"
#include "ui/paint/theme/color_manager.h"

#include <cstdio>

namespace {

constexpr int sheet_width = 720;
constexpr int theme_height = 410;
constexpr const char* themes[] = {"Dark V5", "OS Y Light"};

struct Scene {
    int left, top, width, height;
    void (*show)(TestWindow& test);
};
constexpr Scene scenes[] = {
    {0, 0, 720, 210, show_boxes},
    {0, 210, 460, 200, show_menus},
    {460, 210, 260, 35, show_selected_line},
    {460, 245, 260, 40, show_centred_line},
    {460, 285, 260, 125, show_several_lines},
};

struct Background : UIElement {
    Background() : UIElement(element_flag::draws) { }
    void Draw(PBufferWindow& buffer) override
    {
        buffer_fill_rect(
            buffer, FillMode::copy, UIColorManager::Instance().GetColor(UIColor::window_background), frame);
    }
};

struct Picture : UIElement {
    explicit Picture(const PBufferWindow& source) : UIElement(element_flag::draws), pixels(source) { }
    void Draw(PBufferWindow& buffer) override { buffer_blit(buffer, pixels, FillMode::copy, frame); }

    PBufferWindow pixels;
};

void paint_scene(const Scene& scene, const char* theme, Canvas& sheet, int theme_top)
{
    TestWindow test(scene.width, scene.height);
    UIColorManager::Instance().ApplyBuiltInTheme(theme);
    test.Window().SetRootElement(std::make_unique<Background>());
    scene.show(test);
    test.Settle();
    for (int y = 0; y < scene.height; ++y) {
        for (int x = 0; x < scene.width; ++x)
            sheet.pixels[static_cast<size_t>((theme_top + scene.top + y) * sheet_width + scene.left + x)] =
                test.Pixel(x, y);
    }
}

} // namespace

int main(int count, char** arguments)
{
    if (count != 2) {
        std::fprintf(stderr, "usage: %s sheet.png\n", arguments[0]);
        return 2;
    }
    Canvas sheet(sheet_width, theme_height * static_cast<int>(std::size(themes)));
    int top = 0;
    for (const char* theme : themes) {
        for (const Scene& scene : scenes)
            paint_scene(scene, theme, sheet, top);
        top += theme_height;
    }
    TestWindow whole(sheet.view.width, sheet.view.height);
    whole.Window().SetRootElement(std::make_unique<Picture>(sheet.view));
    whole.SavePicture(arguments[1]);
}
