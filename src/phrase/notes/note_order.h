#pragma once

#include "phrase/notes/note_event.h"

// The order that PhraseNoteList::SortByStart gives notes, as one number: start, pitch index, then the steps
// or, without any, the semitones, then the octave.
inline uint64_t sort_key(const PhraseNoteEvent& event)
{
    auto unsigned_byte = [](int8_t value) { return static_cast<uint64_t>(value + 128); };
    int8_t semitones = event.step_offset == 0 ? event.semitone_offset : 0;
    return static_cast<uint64_t>(event.start + 0x80000000LL) << 32 | unsigned_byte(event.pitch_index) << 24
        | unsigned_byte(event.step_offset) << 16 | unsigned_byte(semitones) << 8
        | unsigned_byte(event.octave_offset);
}
