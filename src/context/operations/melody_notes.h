#pragma once

#include "music/ticks.h"
#include "phrase/notes/note_list.h"

#include <algorithm>

// Lets a melody stay one after some of its notes were moved or added: beside these, each ends where the next
// one begins. None becomes a click, so a note that comes too soon waits. The notes are in order.
template <typename Predicate> void keep_melody(PhraseNoteList& notes, Predicate has_changed)
{
    constexpr int shortest = ticks_per_whole / 32;

    for (int i = 0; i + 1 < notes.events.Count(); i++) {
        PhraseNoteEvent& note = notes.events[i];
        PhraseNoteEvent& next = notes.events[i + 1];
        if (!has_changed(note) && !has_changed(next))
            continue;
        if (!next.IsLocked())
            next.start = std::max(next.start, note.start + std::min(note.length, shortest));
        if (!note.IsLocked())
            note.EndBy(next.start);
    }
}
