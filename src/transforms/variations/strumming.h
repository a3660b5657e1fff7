#pragma once

class PhraseController;

// "Strumming" plays the notes of each chord one after the other, as the strings of a guitar are struck.
void strumming_variation_describe(PhraseController& controller);
