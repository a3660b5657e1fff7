#include "tests/ui/widgets/sheet/sheet.h"

#include "tests/ui/paint/canvas.h"
#include "ui/paint/theme/color_manager.h"
#include "ui/widgets/widget_helpers.h"

#include <cstdio>
#include <filesystem>

namespace {

constexpr int small_text = 12;
constexpr int large_text = 20;

struct Section {
    std::string name;
    int width, height;
    SheetSection::Show show;
};

std::vector<Section>& sections()
{
    static std::vector<Section> all;
    return all;
}

struct Page : UIElement {
    Page() : UIElement(LayoutKind::vertical)
    {
        AddFlags(element_flag::draws);
        padding = Insets::All(8);
    }
    void Draw(PBufferWindow& buffer) override
    {
        buffer_fill_rect(buffer, FillMode::copy, theme_color(UIColor::window_background), buffer.clip);
    }
};

struct RowTitle : UIElement {
    explicit RowTitle(std::string_view title) : UIElement(element_flag::draws, size_exact), text(title)
    {
        AddSizeRule(PFontEngine::Instance().ScaledFontSize(6), size_rule::fixed_width);
        AddSizeRule(PFontEngine::Instance().GetLineHeight(), size_rule::fixed_height);
    }
    void Draw(PBufferWindow& buffer) override
    {
        text.SetColor(with_alpha(theme_color(UIColor::label), 160));
        text.Draw(buffer, frame.left, frame.top + PFontEngine::Instance().GetCentringOffset());
    }

    PStyledText text;
};

struct Picture : UIElement {
    explicit Picture(const PBufferWindow& source) : UIElement(element_flag::draws), pixels(source) { }
    void Draw(PBufferWindow& buffer) override { buffer_blit(buffer, pixels, FillMode::copy, frame); }

    PBufferWindow pixels;
};

int grown(int length, int text_size)
{
    return length * text_size / small_text;
}

void paint_page(const Section& section, const char* theme, int text_size, Canvas& sheet, int left, int top)
{
    const int width = grown(section.width, text_size), height = grown(section.height, text_size);
    TestWindow test(width, height);
    PFontEngine::Instance().SetTextSize(text_size - small_text, 1);
    UIColorManager::Instance().ApplyBuiltInTheme(theme);
    test.Window().SetRootElement(std::make_unique<Page>());
    section.show(test, test.Root());
    test.Settle();
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x)
            sheet.pixels[static_cast<size_t>((top + y) * sheet.view.width + left + x)] = test.Pixel(x, y);
    }
}

void paint_section(const Section& section, SheetThemes themes, const std::filesystem::path& folder)
{
    const int tile_width = grown(section.width, large_text);
    const int tile_height = section.height + grown(section.height, large_text);
    const int rows = (static_cast<int>(themes.size()) + 1) / 2;
    Canvas sheet(2 * tile_width, rows * tile_height, 0xFF808080);
    int tile = 0;
    for (const char* theme : themes) {
        const int left = tile % 2 * tile_width, top = tile / 2 * tile_height;
        paint_page(section, theme, small_text, sheet, left, top);
        paint_page(section, theme, large_text, sheet, left, top + section.height);
        ++tile;
    }
    TestWindow whole(sheet.view.width, sheet.view.height);
    whole.Window().SetRootElement(std::make_unique<Picture>(sheet.view));
    whole.SavePicture(folder / (section.name + ".png"));
}

} // namespace

SheetSection::SheetSection(const char* name, int width, int height, Show show)
{
    sections().push_back({name, width, height, show});
}

UIElement& add_sheet_row(UIElement& page, std::string_view title)
{
    UIElement* row = page.Add(LayoutKind::horizontal);
    row->FixHeightToPreferred();
    row->Add<RowTitle>(title);
    return *row;
}

int paint_sheet(int count, char** arguments, SheetThemes themes)
{
    if (count != 2 && count != 3) {
        std::fprintf(stderr, "usage: %s FOLDER [SECTION]\n", arguments[0]);
        return 2;
    }
    std::filesystem::create_directories(arguments[1]);
    for (const Section& section : sections()) {
        if (count == 2 || section.name == arguments[2])
            paint_section(section, themes, arguments[1]);
    }
    return 0;
}
