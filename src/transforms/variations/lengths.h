#pragma once

class PhraseController;

// The variations that change how long notes are. On a track, the next note may lie in a later phrase.

// "Staccato-Legato" moves each length towards a sixteenth, or towards the next note.
void staccato_legato_variation_describe(PhraseController& controller);

// "Make Monophonic" leaves one note at a time.
void make_monophonic_variation_describe(PhraseController& controller);

// "Adjust Note Lengths" holds each note until its pitch comes again, or gives all the same note value.
void adjust_note_lengths_variation_describe(PhraseController& controller);

// "Adjust Note Lengths v2" sets, scales or offsets the lengths with one slider.
void adjust_note_lengths_v2_variation_describe(PhraseController& controller);
