#include "generators/pitched_notes.h"

void set_pitch(PhraseNoteEvent& note, const PitchReference& pitch)
{
    note.flags = 0;
    pitch.ApplyTo(note);
}

PhraseNoteEvent& add_note(PhraseNoteList& notes, PhraseNoteEvent note, const PitchReference& pitch)
{
    set_pitch(note, pitch);
    return notes.events.Add(std::move(note));
}

PhraseNoteEvent plain_note(const PhraseNoteEvent& onset)
{
    PhraseNoteEvent note(onset.start, onset.length);
    note.level = onset.level;
    note.timing_offset = onset.timing_offset;
    return note;
}

PhraseNoteList& begin_whole_phrase(PhraseInstance& instance)
{
    instance.def.notes.ClearEvents(instance.GetRootLength());
    return instance.def.notes;
}

PhraseNoteList& begin_single_line(PhraseInstance& instance)
{
    instance.def.notes = instance.def.rhythm_notes;
    instance.def.notes.SetAbsoluteMiddleC();
    return instance.def.notes;
}

int nearest_onset(const PhraseNoteList& notes, int tick)
{
    auto distance = [tick](const PhraseNoteEvent& note) { return std::abs(note.start - tick); };
    return static_cast<int>(std::ranges::min_element(notes.events, {}, distance) - notes.events.begin());
}
