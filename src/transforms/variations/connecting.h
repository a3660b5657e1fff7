#pragma once

class PhraseController;

// The variations that add short passing notes.

// "Insert Connecting Notes" leads to some of the phrase's own notes.
void insert_connecting_notes_variation_describe(PhraseController& controller);

// "Insert Connection To Next Phrase" leads to the first note of the phrase that follows on the track.
void insert_connection_variation_describe(PhraseController& controller);
