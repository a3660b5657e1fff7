#include "views/roll/paint/keyboard_column.h"

#include "music/note_names.h"
#include "music/scales/scale.h"
#include "ui/paint/pixel_buffer.h"
#include "ui/widgets/widget_helpers.h"
#include "views/roll/paint/label_fonts.h"
#include "views/roll/pitch_rows.h"

namespace {

struct KeyColors {
    uint32_t key;
    uint32_t silent_key; // beyond the notes of MIDI
    uint32_t line;
    uint32_t name;
};
constexpr KeyColors white_key = {0xFFFFFFFF, 0xFFFFAAAA, 0xFFBBBBBB, 0xFF000000};
constexpr KeyColors black_key = {0xFF111111, 0xFF884444, 0xFF999999, 0xFFFFFFFF};
constexpr uint32_t degree_box = 0xFF84C1FF;
constexpr uint32_t degree_text = 0xFF000000;

constexpr double rows_per_key_length = 6;
constexpr double least_height_for_lines = 3;

const KeyColors& colors_of(int pitch)
{
    return is_black_key(pitch) ? black_key : white_key;
}

PString degree_name(Scale::SpelledPitch spelled)
{
    const char* sign = spelled.alteration > 0 ? "♯" : spelled.alteration < 0 ? "♭" : "";
    return PString::Format("%s%s", sign, roman_numeral_names[spelled.degree]);
}

float width_of(std::string_view text, const PFont& font)
{
    return static_cast<float>(PFontEngine::Instance().MeasureText(text, font).width);
}

} // namespace

void KeyboardColumn::Draw(PBufferWindow& buffer) const
{
    const PClipGuard clip(buffer, area);
    if (!clip.HasArea())
        return;
    const float length = std::min(static_cast<float>(rows_per_key_length * rows.Height()), area.Width());
    const PitchRange pitches = rows.Between(buffer.clip.top, buffer.clip.bottom);
    for (int pitch = pitches.lowest; pitch <= pitches.highest; pitch++) {
        const float top = rows.TopOf(pitch);
        DrawKey(buffer, pitch, {area.right - length, top, area.right, top + rows.PaintedHeight()});
    }
}

void KeyboardColumn::DrawKey(PBufferWindow& buffer, int pitch, const PRect& key) const
{
    const KeyColors& colors = colors_of(pitch);
    buffer_fill_rect(buffer, FillMode::copy, pitch < 0 || pitch > 127 ? colors.silent_key : colors.key, key);
    if (rows.Height() < least_height_for_lines)
        return;
    buffer_fill_rect(buffer, FillMode::copy, colors.line, {key.left, key.bottom - 1, key.right, key.bottom});

    const PFont* font = fonts.Bold(LabelFonts::HeightForRow(rows.Height()));
    if (!font)
        return;
    const PClipGuard clip(buffer, key);
    if (labels.scale_degrees && scale.ContainsPitch(pitch))
        DrawDegree(buffer, pitch, key, *font);
    if (labels.all_names || pitch_class(pitch) == 0)
        DrawName(buffer, pitch, key, *font);
}

void KeyboardColumn::DrawDegree(
    const PBufferWindow& buffer, int pitch, const PRect& key, const PFont& font) const
{
    const Scale::SpelledPitch spelled = scale.SpellPitch(pitch);
    if (spelled.degree < 0)
        return;
    const PRect box = {key.left + 1, key.top + 1, key.left + 3 + width_of("VII", font), key.bottom - 2};
    buffer_fill_rect(buffer, FillMode::copy, degree_box, box.InsetBy(1, 0));
    buffer_fill_rect(buffer, FillMode::copy, degree_box, box.InsetBy(0, 1));

    // Numerals have no descenders, so their font may be a little higher than the box.
    const PString text = degree_name(spelled);
    int height = std::min(LabelFonts::HeightForRow(rows.Height()), static_cast<int>(box.Height()) + 1);
    while (fonts.Bold(height - 1) && width_of(text, *fonts.Bold(height)) > box.Width() - 2)
        height--;
    if (const PFont* fitted = fonts.Bold(height)) {
        const float left = box.left + centred_in(box.Width(), width_of(text, *fitted));
        PFontEngine::Instance().DrawText(
            buffer, text, *fitted, degree_text, static_cast<int>(left), label_top(*fitted, box));
    }
}

void KeyboardColumn::DrawName(
    const PBufferWindow& buffer, int pitch, const PRect& key, const PFont& font) const
{
    const PString name = note_name_with_octave(pitch, &scale);
    const auto left = static_cast<int>(key.right - 2 - width_of(name, font));
    const PRect face = {key.left, key.top, key.right, key.bottom - 1};
    PFontEngine::Instance().DrawText(buffer, name, font, colors_of(pitch).name, left, label_top(font, face));
}
