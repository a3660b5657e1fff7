#include "ui/paint/theme/themes.h"

#include "framework/color.h"
#include "framework/fourcc.h"
#include "tests/ui/paint/sheet/sheet.h"
#include "ui/paint/direct_renderer.h"
#include "ui/paint/shapes.h"
#include "ui/paint/svg_icon.h"
#include "ui/paint/text/font_engine.h"
#include "ui/paint/theme/color_manager.h"

namespace {

constexpr float panel_width = 500;
constexpr float panel_height = 190;

// A small editor in the colours of one theme.
class Panel {
public:
    Panel(const PBufferWindow& view, std::string_view theme, PPoint corner) : view_(view), corner_(corner)
    {
        colors_.ApplyBuiltInTheme(theme);
        Fill(UIColor::window_background, {0, 0, panel_width, panel_height});
    }

    void PaintControls(std::string_view name)
    {
        Tab(UIColor::tab, UIColor::tab_text, 0x20FFFFFF, "Settings", {106, 4, 178, 25});
        Tab(UIColor::tab_selected, UIColor::tab_selected_text, 0x40FFFFFF, name, {4, 4, 110, 25});
        Box(UIColor::help_background, UIColor::help_text, "Help", {182, 4, 222, 22});

        constexpr struct {
            uint32_t code, color;
        } icons[] = {{fourcc("PLAY"), UIColor::icon_green}, {fourcc("REPE"), UIColor::icon_orange},
            {fourcc("undo"), UIColor::icon_blue}, {fourcc("dice"), UIColor::icon},
            {fourcc("gear"), UIColor::icon_on}, {fourcc("chF1"), UIColor::button_on}};
        float left = 6;
        for (const auto& icon : icons) {
            buffer_draw_disc(view_, FillMode::blend, colors_.GetColor(UIColor::icon_hover),
                {corner_.x + left + 16, corner_.y + 42}, 16);
            const PBufferWindow* picture = get_svg_icon(icon.code, colors_.GetColor(icon.color), 24);
            buffer_blit(view_, *picture, FillMode::blend, At({left + 4, 30, left + 28, 54}));
            left += 36;
        }

        Framed(UIColor::button, UIColor::button_edge, UIColor::button_text, "Button", {4, 62, 60, 82});
        Framed(UIColor::button_on, UIColor::button_on_edge, UIColor::button_on_text, "On", {64, 62, 100, 82});
        Framed(UIColor::field, UIColor::field_border, UIColor::field_text, "Field", {106, 62, 156, 82});
        Framed(UIColor::field_edited, UIColor::field_edited_border, UIColor::field_edited_text, "Typing",
            {160, 62, 216, 82});

        Fill(UIColor::slider_background, {4, 88, 216, 106});
        Fill(UIColor::slider_range, {4, 88, 112, 106});
        Frame(UIColor::slider_edge, {4, 88, 216, 106});
        Text(UIColor::slider_limits_text, "low", {8, 88});
        Text(UIColor::slider_text, "Amount: 51 %", {44, 88});
        Text(UIColor::slider_limits_text, "high", {190, 88});

        Box(UIColor::list_background, UIColor::list_text, "List row", {4, 112, 106, 130});
        Box(UIColor::list_selection_active, UIColor::list_text_on_active, "Selected", {4, 130, 106, 148});
        Box(UIColor::list_selection_inactive, UIColor::list_text_on_inactive, "Not active",
            {4, 148, 106, 166});
        Text(UIColor::label, "Label", {4, 168});
        Text(UIColor::text_on_inactive, "CHORDS:", {46, 168});

        Box(UIColor::menu, UIColor::menu_text, "Menu item", {112, 112, 196, 130});
        Box(UIColor::menu_selected, UIColor::menu_selected_text, "Chosen", {112, 130, 196, 148});
        Box(UIColor::menu, UIColor::menu_disabled_text, "Disabled", {112, 148, 196, 166});
        Frame(UIColor::popup_edge, {111, 111, 197, 167});

        Fill(UIColor::scrollbar, {202, 112, 218, 184});
        Fill(UIColor::scrollbar_knob, {202, 130, 218, 150});
        const PBufferWindow* arrow =
            get_svg_icon(fourcc("arrv"), colors_.GetColor(UIColor::scrollbar_arrow), 16);
        buffer_blit(view_, *arrow, FillMode::blend, At({202, 168, 218, 184}));
    }

    void PaintPhrase()
    {
        constexpr float left = 226, right = panel_width - 4, top = 24, bottom = panel_height - 4, row = 12;
        Fill(UIColor::timeline, {left, 4, right, top});
        Fill(UIColor::timeline_range_inactive, {left + 128, 4, left + 192, top});
        Fill(UIColor::timeline_range_active, {left + 64, 4, left + 128, top});
        Fill(UIColor::workspace, {left, top, right, bottom});
        for (const int i : {1, 3, 6, 8, 10})
            Fill(UIColor::shaded_key,
                {left, top + static_cast<float>(i) * row, right, top + static_cast<float>(i + 1) * row});
        Fill(UIColor::chord_row, {left + 128, top + 4 * row, right, top + 5 * row});
        Fill(UIColor::chord_row, {left + 128, top + 9 * row, right, top + 10 * row});
        Fill(UIColor::chord_root_row, {left + 128, top + 12 * row, right, top + 13 * row});
        for (int beat = 0; beat < 17; beat++) {
            const float x = left + static_cast<float>(beat) * 16;
            Fill(beat % 4 == 0 ? UIColor::grid_beat : UIColor::grid, {x, top, x + 1, bottom});
            if (beat % 4 != 0)
                continue;
            const bool is_selected = beat == 4 || beat == 8;
            Fill(is_selected ? UIColor::timeline_selected_grid : UIColor::timeline_grid, {x, 4, x + 1, top});
            Text(is_selected ? UIColor::timeline_selected_text : UIColor::timeline_text,
                PString::Format("%d", beat / 4 + 1), {x + 4, 5});
        }

        constexpr uint32_t kinds[] = {
            UIColor::chord_note, UIColor::scale_note, UIColor::foreign_note, UIColor::absolute_note};
        for (int i = 0; i < 4; i++) {
            const float x = left + static_cast<float>(i) * 16 + 2, y = top + static_cast<float>(i) * 2 * row;
            Note(colors_.GetColor(kinds[i]), UIColor::note_label, {x, y, x + 48, y + row});
            const float other = top + (i == 0 ? 4 : i == 1 ? 9 : i == 2 ? 12 : 7) * row;
            Note(colors_.GetColor(kinds[i]), UIColor::note_label,
                {left + 150, other, left + 198, other + row});
        }
        Note(colors_.GetColor(UIColor::selected_note), UIColor::covered_note_label,
            {left + 66, top + row, left + 114, top + 2 * row});
        Note(colors_.GetColor(UIColor::selected_note), UIColor::covered_note_label,
            {left + 210, top + 9 * row, left + 258, top + 10 * row});
        Fill(UIColor::rubber_band, {left + 20, top + 90, left + 90, top + 130});
        Fill(UIColor::timeline_bar_selected, {left + 140, top, left + 141, bottom});
        Fill(UIColor::playhead, {left + 136, 14, left + 145, top});
    }

private:
    PRect At(const PRect& rect) const { return rect.MovedBy(corner_.x, corner_.y); }

    void Fill(uint32_t color, const PRect& rect)
    {
        buffer_fill_rect(view_, FillMode::blend, colors_.GetColor(color), At(rect));
    }
    void Frame(uint32_t color, const PRect& rect)
    {
        buffer_draw_frame(view_, FillMode::blend, colors_.GetColor(color), At(rect));
    }
    void Text(uint32_t color, std::string_view text, PPoint place)
    {
        PFontEngine& fonts = PFontEngine::Instance();
        fonts.DrawText(view_, text, *fonts.GetSystemFont(), colors_.GetColor(color),
            static_cast<int>(corner_.x + place.x), static_cast<int>(corner_.y + place.y) + 2);
    }
    void Box(uint32_t ground, uint32_t ink, std::string_view text, const PRect& rect)
    {
        Fill(ground, rect);
        Text(ink, text, {rect.left + 6, rect.top});
    }
    void Tab(uint32_t ground, uint32_t ink, uint32_t shine, std::string_view text, const PRect& rect)
    {
        const uint32_t color = colors_.GetColor(ground);
        PDirectRenderer tab;
        tab.Add({.kind = PDirectRenderer::Kind::tab, .colors = {blend_color(color, shine), color}});
        tab.Add({.kind = PDirectRenderer::Kind::text,
            .first = {{PAnchor::center}, {PAnchor::center, -1}},
            .colors = {colors_.GetColor(ink)},
            .text = std::make_unique<PStyledText>(text, PFontEngine::Instance().GetSystemMediumFont())});
        tab.SetFrame({0, 0, rect.Width(), rect.Height()});

        std::vector<uint32_t> pixels(static_cast<size_t>(rect.Width() * rect.Height()));
        const PBufferWindow picture(
            pixels.data(), static_cast<int>(rect.Width()), static_cast<int>(rect.Height()));
        tab.Draw(picture);
        buffer_blit(view_, picture, FillMode::blend, At(rect));
    }
    void Framed(uint32_t ground, uint32_t edge, uint32_t ink, std::string_view text, const PRect& rect)
    {
        Box(ground, ink, text, rect);
        Frame(edge, rect);
    }
    void Note(uint32_t color, uint32_t label, const PRect& rect)
    {
        buffer_fill_rect(view_, FillMode::copy, color, At(rect));
        buffer_draw_frame(
            view_, FillMode::copy, blend_color(0xFF000000, (color & 0xFFFFFF) | 0xBA000000), At(rect));
        Text(label, "C3", {rect.left + 3, rect.top - 3});
    }

    const PBufferWindow& view_;
    PPoint corner_;
    UIColorManager colors_;
};

}

void paint_themes(const PBufferWindow& view)
{
    PPoint corner;
    for (const Theme& theme : built_in_themes()) {
        Panel panel(view, theme.name, corner);
        panel.PaintControls(theme.name);
        panel.PaintPhrase();
        corner = corner.x == 0 ? PPoint{panel_width, corner.y} : PPoint{0, corner.y + panel_height};
    }
}
