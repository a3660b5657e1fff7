#pragma once

class PhraseController;

// The variations that say how hard notes are played by where they stand.

// "Velocity" gives all the same, or what its curve says.
void velocity_variation_describe(PhraseController& controller);

// "Velocity Range" draws each from a range that belongs to the note's place in the bar.
void velocity_range_variation_describe(PhraseController& controller);

// "Accents 4ths/8ths/16ths" makes the notes on one of these grids louder at the cost of the next finer one.
void accents_variation_describe(PhraseController& controller);
