#pragma once

class PhraseController;

// The variations that change pitches and add no notes.

void transpose_variation_describe(PhraseController& controller);

// "Limit Note Range" moves notes into a range by octaves, or silences them. It works on tracks alone.
void limit_note_range_variation_describe(PhraseController& controller);

// These two give notes that play a tone of the chord another of its tones.
void swap_chord_notes_variation_describe(PhraseController& controller);
void permute_chord_notes_variation_describe(PhraseController& controller);
