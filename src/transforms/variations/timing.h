#pragma once

class PhraseController;

// The variations that move the starts of notes.

// "Quantize" pulls them towards a grid, and on request the curves of the phrase or track with them.
void quantize_variation_describe(PhraseController& controller);

// "Humanize" varies starts, lengths and levels a little.
void humanize_variation_describe(PhraseController& controller);

// "Swing" delays what lies exactly on every second step of a grid.
void swing_variation_describe(PhraseController& controller);

// "Delay Notes" moves all notes by up to a quarter note.
void delay_notes_variation_describe(PhraseController& controller);

// "Rotate Notes" moves all notes by a share of the phrase; what leaves on one side comes in on the other.
void rotate_notes_variation_describe(PhraseController& controller);
