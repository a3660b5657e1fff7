#pragma once

#include "music/pitch_class.h"
#include "music/progressions/progression.h"
#include "music/scales/scale.h"
#include "music/ticks.h"
#include "phrase/notes/note_list.h"

// Finding the scale and the chords of a phrase whose notes are absolute and in order.

// For how many ticks each pitch class is meant to sound.
PitchClassWeights weigh_notes(const PhraseNoteList& notes);

// The same weight for each note of the scale.
PitchClassWeights weigh_scale(const Scale& scale);

// The major and minor scales that fit best. Of many, those on the weightiest note come first.
TArray<Scale> detect_phrase_scales(const PitchClassWeights& weights);

// Replaces the chords by those of the notes, fitted to their length. A melody has the scale's tonic chord.
// `context` decides where the notes alone don't. Whoever detects often keeps `chords`: its memory is used
// again.
void detect_phrase_chords(ChordProgression& chords, const PhraseNoteList& notes, const Scale& scale,
    TimeSignature signature, const PitchClassWeights& context);
