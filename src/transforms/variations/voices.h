#pragma once

class PhraseController;

// The variations that thicken a line into chords.

// These two add a note to each one: at an interval of the scale, or on a tone of the chord. Further voices
// double the two in lower octaves.
void add_interval_variation_describe(PhraseController& controller);
void add_chord_notes_variation_describe(PhraseController& controller);

// "Spread Out Chord Notes" plays each tone of the chord in the octaves that a scheme gives it.
void spread_out_chord_notes_variation_describe(PhraseController& controller);
