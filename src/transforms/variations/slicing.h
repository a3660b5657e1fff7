#pragma once

class PhraseController;

// The variations that rebuild a phrase from its own material, by their seed.

// "Slice Phrase" plays slices in another order. It keeps that order as a formula, which the user may edit,
// until the settings that shape the slices change.
void slice_phrase_variation_describe(PhraseController& controller);

void rerhythmize_phrase_variation_describe(PhraseController& controller);
