#pragma once

#include "framework/random.h"

class NoteList;

// Three rhythm generators also make the rhythms of the melody engine's motifs. Each of these functions
// replaces the notes of a list whose length is above 0.

// Which note "Subdivision" cuts next
enum class SubdivisionMode {
    random_weighted, // the one at a random tick, so long ones more often
    random,
    successive, // one of the two that the last cut made
};

// Gives one note more than there are cuts, of which it makes 256 at most.
void subdivision_fill(NoteList& notes, rnd_context random, SubdivisionMode mode, int cuts);

// Eighth notes in bars of that many beats. With an expectedness of 1 they lie on the heavy ones.
void probabilistic_rhythm_fill(
    NoteList& notes, rnd_context random, int beats, int note_count, float expectedness);

// Sixteenth or eighth notes with rests between them. A negative count means 8.
void modern_random_rhythm_notes(NoteList& notes, rnd_context random, int note_count, bool sixteenths);
