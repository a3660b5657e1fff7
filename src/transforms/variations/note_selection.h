#pragma once

#include "transforms/variation.h"

// Which notes of a phrase a variation works on. The numbers are stored; any other selects nothing.
// An onset is what has one nominal position, and a beat is a quarter note.
enum class NoteSelection {
    all,
    nth_note, // the argument counts from 0, or back from the last one, -1
    nth_onset,
    before_beat, // the argument is the beat
    after_beat,
    even_beats, // these two count from the phrase's start, but on a track from the song's
    odd_beats,
    random_notes, // the argument says how many
    random_onsets,
    shortest_note, // the first of equal ones
    longest_note,
    all_shortest_notes,
    all_longest_notes,
    on_beats,
    between_beats,

    // These are in no menu.

    shorter_than, // the argument is in ticks
    shortest_of_chords, // one of each group of notes with the same start
};

// Appends the indices of the selected notes, random ones in the order in which they were drawn. Gives how
// many. A null generator is the program's own.
int select_notes(const PhraseInstance& instance, NoteSelection selection, int argument, TArray<int>& indices,
    VariationMode mode, rnd_context* random);
