#include "framework/arithmetic.h"
#include "music/note_names.h"
#include "music/scales/scale.h"
#include "phrase/notes/note_event.h"

#include <cstdlib>

namespace {

PString chord_tone_text(const PhraseNoteEvent& event)
{
    int index = event.pitch_index;
    if (event.flags & note_from_top && index < 0)
        return index == -1 ? PString("#TOP") : PString::Format("#TOP%d", index + 1);
    return index >= 0 && index < 12 ? PString::Format("#%d", index + 1) : PString::Format("#%+d", index);
}

PString scale_degree_text(int degree, const Scale& scale)
{
    if (scale.notes.IsEmpty())
        return "Error";
    int pitch = scale.root + scale.notes[wrap(degree, scale.notes.Count())];
    Scale::SpelledPitch spelled = scale.SpellPitch(pitch);
    if (spelled.degree < 0)
        return "Error";
    const char* accidental = spelled.alteration == 1 ? "♯" : spelled.alteration == -1 ? "♭" : "";
    return PString(accidental) + roman_numeral_names[spelled.degree];
}

PString base_text(const PhraseNoteEvent& event, const Scale& scale)
{
    if (event.flags & note_chord_tone)
        return chord_tone_text(event);
    if (event.flags & note_semitone)
        return PString::Format("Semitone(%d)", event.pitch_index);
    if (event.flags & note_scale_degree)
        return scale_degree_text(event.pitch_index, scale);
    if (event.flags & note_bass)
        return "Bass";
    if (event.flags & note_absolute)
        return note_name_with_octave(event.note, &scale, Accidentals::unicode);
    return "Error";
}

PString step_text(int steps)
{
    if (steps == 0)
        return "";
    int count = std::abs(steps);
    if (count > 23)
        return PString::Format("%+d Steps", steps);
    return PString(steps > 0 ? "+" : "-") + roman_numeral_names[count - 1];
}

}

PString PhraseNoteEvent::PitchText(const Scale& scale) const
{
    PString text = base_text(*this, scale) + step_text(step_offset);
    if (semitone_offset != 0)
        text += PString::Format("%+d", semitone_offset);
    return text;
}
