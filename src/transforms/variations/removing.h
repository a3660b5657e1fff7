#pragma once

class PhraseController;

// The variations that work on a selection of notes: see note_selection.h.

void remove_note_variation_describe(PhraseController& controller);

// "Double Note" makes two notes of half the length of each.
void double_note_variation_describe(PhraseController& controller);

// "Remove Short Notes" removes what is below a length and, when asked to, the shortest note of each chord.
void remove_short_notes_variation_describe(PhraseController& controller);
