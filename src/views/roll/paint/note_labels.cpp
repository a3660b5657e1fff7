#include "views/roll/paint/note_labels.h"

#include "music/note_names.h"
#include "phrase/notes/note_event.h"
#include "phrase/pitch/pitch_resolution.h"
#include "ui/paint/pixel_buffer.h"
#include "ui/widgets/widget_helpers.h"

namespace {

PString role_text(const PhraseNoteEvent& note, const Scale& scale)
{
    constexpr int last_degree = 12;
    const int number = note.pitch_class_index;
    if (note.pitch_class_kind == ResolvedPitch::in_chord)
        return PString::Format("#%d", number);
    if (note.pitch_class_kind == ResolvedPitch::in_scale)
        return PString(roman_numeral_names[number <= last_degree ? number : 0]);
    return note_name_with_octave(number, &scale);
}

} // namespace

NoteLabel note_label(const PhraseNoteEvent& note, NoteLabelMode mode, const Scale& scale)
{
    if (mode == NoteLabelMode::none)
        return {};
    const PString name = note_name_with_octave(note.note, &scale);
    const bool is_absolute = note.flags & note_absolute;
    PString text = name;
    if (mode != NoteLabelMode::note_name)
        text = mode == NoteLabelMode::pitch_reference ? note.PitchText(scale) : role_text(note, scale);
    if (text == name || (mode == NoteLabelMode::pitch_reference && is_absolute))
        return {text, note_name(note.note, &scale)};
    return {is_absolute ? text : PString::Format("%s ▸%s", text.CStr(), name.CStr()), text};
}

NoteLabels::NoteLabels(NoteLabelMode mode, const Scale& scale, LabelFonts& fonts)
    : mode_(mode), scale_(scale), fonts_(fonts)
{
}

bool NoteLabels::HasLabel(const PhraseNoteEvent& note, const PRect& rect) const
{
    constexpr float too_narrow = 10;
    return rect.Width() > too_narrow && (mode_ != NoteLabelMode::none || note.IsLocked());
}

const NoteLabels::Measured& NoteLabels::Measure(const PhraseNoteEvent& note, const PFont& font)
{
    const bool is_name = mode_ == NoteLabelMode::note_name && note.HasValidNote();
    Measured& measured = is_name ? names_[note.note] : other_;
    if (is_name && measured.font == &font)
        return measured;
    auto width_of = [&](const PString& text) {
        return static_cast<float>(PFontEngine::Instance().MeasureText(text, font).width);
    };
    const NoteLabel label = note_label(note, mode_, scale_);
    return measured = {label, &font, width_of(label.text), width_of(label.short_text)};
}

void NoteLabels::Draw(PBufferWindow& buffer, const PhraseNoteEvent& note, const PRect& room, uint32_t color)
{
    constexpr float indent = 2;
    constexpr float least_height_for_lock = 3;
    const PFont* font = fonts_.Regular(LabelFonts::HeightForRow(room.Height()));
    const PClipGuard clip(buffer, room);
    if (!clip.HasArea())
        return;

    float x = room.left + indent;
    if (note.IsLocked() && room.Height() >= least_height_for_lock) {
        const float size = std::min(font ? static_cast<float>(font->ascent) : room.Height(), room.right - x);
        draw_icon(buffer, fourcc("lock"), color, size, {x, room.top + centred_in(room.Height(), size)});
        x += size + indent;
    }
    if (!font)
        return;
    const Measured& measured = Measure(note, *font);
    if (x + measured.short_width > room.right)
        return;
    const PString& text = x + measured.width <= room.right ? measured.label.text : measured.label.short_text;
    PFontEngine::Instance().DrawText(buffer, text, *font, color, static_cast<int>(x), label_top(*font, room));
}
