#include "phrase/notes/note_mirror.h"

#include "phrase/notes/note_event.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr uint32_t kinds[] = {note_absolute, note_chord_tone, note_scale_degree};

bool counts_from_top(const PhraseNoteEvent& event, uint32_t kind)
{
    return kind == note_chord_tone && event.flags & note_from_top;
}

}

void mirror_start(PhraseNoteEvent& event, int from, int to, int list_length)
{
    event.start = from + to - event.End();
    if (event.length == 0 && event.start == list_length)
        event.start = 0;
}

void PitchMirror::Range::Add(int value)
{
    smallest = std::min(smallest, value);
    largest = std::max(largest, value);
}

void PitchMirror::Add(const PhraseNoteEvent& event)
{
    octaves_.Add(event.octave_offset);
    for (int i = 0; i < std::ssize(kinds); i++) {
        if (event.flags & kinds[i] && !counts_from_top(event, kinds[i]))
            indices_[i].Add(event.pitch_index);
    }
}

void PitchMirror::Mirror(PhraseNoteEvent& event) const
{
    for (int i = 0; i < std::ssize(kinds); i++) {
        if (!(event.flags & kinds[i]))
            continue;
        bool from_top = counts_from_top(event, kinds[i]);
        event.pitch_index = from_top ? -1 - event.pitch_index : indices_[i].Mirror(event.pitch_index);
        event.step_offset = -event.step_offset;
        event.semitone_offset = -event.semitone_offset;
        if (kinds[i] != note_absolute)
            event.octave_offset = octaves_.Mirror(event.octave_offset);
    }
}
