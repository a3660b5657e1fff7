#include "tests/ui/core/sheet/sheet.h"
#include "ui/core/font_engine.h"

namespace {

struct Line {
    const char* font;
    int flags;
    const char* text;
};
constexpr Line lines[] = {
    {"system-4", 0, "8: Sphinx of black quartz, judge my vow 0123456789"},
    {"system-2", 0, "10: Sphinx of black quartz, judge my vow 0123456789"},
    {"system-1", 0, "11: Sphinx of black quartz, judge my vow 0123456789"},
    {"system+0", 0, "12: Sphinx of black quartz, judge my vow 0123456789"},
    {"system+1", 0, "13: Sphinx of black quartz, judge my vow 0123456789"},
    {"system+2", 0, "14: Sphinx of black quartz, judge my vow 01234567"},
    {"system+4", 0, "16: Sphinx of black quartz, judge my vow"},
    {"system+8", 0, "20: Sphinx of black quartz, judge"},
    {"", PFont::italic, "Italic: quantize the humanized rhythm"},
    {"", PFont::medium, "Medium: quantize the humanized rhythm"},
    {"", PFont::bold, "Bold: quantize the humanized rhythm"},
    {"", PFont::bold | PFont::italic, "Bold italic: quantize the humanized rhythm"},
    {"", PFont::light, "Light: quantize the humanized rhythm"},
    {"", PFont::condensed, "Condensed: quantize the humanized rhythm"},
    {"", PFont::narrow, "Narrow: quantize the humanized rhythm"},
    {"Xolonium", PFont::bold, "Title face"},
    {"", 0, "B\u266D7 F\u266Fm\u266D5 C\u266Fm7 \u25B8 E\u266D\u0394 \u2022 \u2026 \u266A \u00E4\u00F6\u00FC \u00C9"},
    {"", PFont::condensed, "B\u266D7 F\u266Fm\u266D5 C\u266Fm7 \u25B8 condensed"},
};

}

void paint_text(const PBufferWindow& view)
{
    PFontEngine& fonts = PFontEngine::Instance();
    for (const bool is_dark : {true, false}) {
        const int left = is_dark ? 0 : sheet_width / 2;
        const uint32_t ink = is_dark ? 0xFFE0E0E0 : 0xFF202020;
        buffer_fill_rect(view, FillMode::copy, is_dark ? 0xFF2F2F2F : 0xFFEBEBEB,
            {static_cast<float>(left), 0, static_cast<float>(left + sheet_width / 2), 1000});
        int y = 10;
        for (const Line& line : lines) {
            const auto font = fonts.GetFont(0, line.font, line.flags);
            fonts.DrawText(view, line.text, *font, ink, left + 15, y);
            y += font->ascent + font->descent + font->gap;
        }
    }
}
