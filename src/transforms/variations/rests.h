#pragma once

class PhraseController;

// The variations that thin a phrase out.

// "Rests" silences one span of a phrase, or the same span in every bar of a track.
void rests_variation_describe(PhraseController& controller);

// "Simplify Phrase" takes away the least important onsets, one after the other.
void simplify_phrase_variation_describe(PhraseController& controller);
