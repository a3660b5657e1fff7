#include "views/roll/paint/note_labels.h"

#include "music/note_names.h"
#include "phrase/notes/note_event.h"
#include "phrase/pitch/pitch_resolution.h"
#include "ui/paint/pixel_buffer.h"
#include "ui/widgets/widget_helpers.h"
#include "views/roll/paint/label_fonts.h"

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

PString note_label(const PhraseNoteEvent& note, NoteLabelMode mode, const Scale& scale)
{
    if (mode == NoteLabelMode::none)
        return {};
    const PString name = note_name_with_octave(note.note, &scale);
    if (mode == NoteLabelMode::note_name)
        return name;
    const PString text =
        mode == NoteLabelMode::pitch_reference ? note.PitchText(scale) : role_text(note, scale);
    return note.flags & note_absolute ? text : PString::Format("%s ▸%s", text.CStr(), name.CStr());
}

NoteLabels::NoteLabels(NoteLabelMode mode, const Scale& scale, const PFont* font)
    : mode_(mode), scale_(scale), font_(font)
{
}

bool NoteLabels::HasLabel(const PhraseNoteEvent& note, float width) const
{
    constexpr float too_narrow = 10;
    return font_ && width > too_narrow && (mode_ != NoteLabelMode::none || note.IsLocked());
}

const PString& NoteLabels::TextOf(const PhraseNoteEvent& note)
{
    if (mode_ != NoteLabelMode::note_name || !note.HasValidNote())
        return other_text_ = note_label(note, mode_, scale_);
    PString& name = names_[note.note];
    if (name.IsEmpty())
        name = note_label(note, mode_, scale_);
    return name;
}

void NoteLabels::Draw(PBufferWindow& buffer, const PhraseNoteEvent& note, const PRect& room, uint32_t color)
{
    constexpr float indent = 2;
    const PClipGuard clip(buffer, room);
    if (!clip.HasArea())
        return;
    float x = room.left + indent;
    if (note.IsLocked()) {
        const auto size = static_cast<float>(font_->ascent);
        draw_icon(buffer, fourcc("lock"), color, size, {x, room.top + centred_in(room.Height(), size)});
        x += size + indent;
    }
    PFontEngine::Instance().DrawText(
        buffer, TextOf(note), *font_, color, static_cast<int>(x), label_top(*font_, room));
}
