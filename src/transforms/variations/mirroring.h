#pragma once

class PhraseController;

// The variations that reshape a phrase as a whole.

// These two play it twice or three times in its own length.
void double_phrase_variation_describe(PhraseController& controller);
void triple_phrase_variation_describe(PhraseController& controller);

// Backwards, and upside down
void mirror_horizontally_variation_describe(PhraseController& controller);
void mirror_vertically_variation_describe(PhraseController& controller);
