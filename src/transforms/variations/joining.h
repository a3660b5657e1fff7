#pragma once

class PhraseController;

// "Join Notes" makes one long note of those of a pitch that follow each other. On a track it ties notes from
// one phrase into the next.
void join_notes_variation_describe(PhraseController& controller);
