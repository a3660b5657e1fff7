#pragma once

#include "music/ticks.h"
#include "phrase/notes/note_list.h"

#include <algorithm>
#include <ranges>

// For how long a note of a melody sounds at least before the next one: none becomes a click. A locked one
// keeps its end, and the next one may cover only a tail of it.
inline int shortest_gap_after(const PhraseNoteEvent& note)
{
    constexpr int thirty_second = ticks_per_whole / 32;
    constexpr int sixteenth = ticks_per_whole / 16;

    return note.IsLocked() ? std::max(note.length / 2, note.length - sixteenth) + 1
                           : std::min(note.length, thirty_second);
}

// Lets a melody stay one after some of its notes were moved or added: beside these, each ends where the next
// one begins. Of two that come too near to each other a moved one gives way. The notes are in order.
template <typename Predicate> void keep_melody(PhraseNoteList& notes, Predicate was_moved)
{
    int latest = notes.length;
    for (PhraseNoteEvent& note : notes.events | std::views::reverse) {
        latest = was_moved(note) ? std::max(latest - shortest_gap_after(note), 0) : note.start;
        note.start = std::min(note.start, latest);
    }
    for (int i = 0; i + 1 < notes.events.Count(); i++) {
        PhraseNoteEvent& note = notes.events[i];
        PhraseNoteEvent& next = notes.events[i + 1];
        if (was_moved(next))
            next.start = std::max(next.start, note.start + shortest_gap_after(note));
        if ((was_moved(note) || was_moved(next)) && !note.IsLocked())
            note.EndBy(next.start);
    }
}
