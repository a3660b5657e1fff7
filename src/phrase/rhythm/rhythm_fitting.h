#pragma once

class PhraseController;

// Set the parameters of a built-in rhythm generator so that it plays the wanted number of notes, or the
// nearest number above that. The length is in ticks. Where nothing fits, the parameters stay. Some generators
// are run thousands of times to find out: call this on a worker.
void fit_rhythm_note_count(PhraseController& controller, int length, int note_count);

// The same density, but for a rhythm that repeats every `new_length` ticks; with 0 it lasts as long as
// before.
void fit_rhythm_to_length(PhraseController& controller, int length, int note_count, int new_length);
