#pragma once

class PhraseController;

// The variations that decide by a note's pitch whether it is heard.

// "Show/Hide Non-Existent Chord Notes" says what becomes of a note whose tone the chord lacks, such as the
// fourth of a triad: it plays a lower tone an octave up, or it is silent.
void show_hide_chord_notes_variation_describe(PhraseController& controller);

// "Extract Notes" keeps up to four pitches and removes all others.
void extract_notes_variation_describe(PhraseController& controller);
