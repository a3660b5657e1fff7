#pragma once

class PhraseController;

// The variations that take rhythm and melody apart, or give a phrase those of another one.

// "Extract Rhythm" keeps one note for each onset, all of one pitch.
void extract_rhythm_variation_describe(PhraseController& controller);

// These two carry a rhythm, in the controller's `notes`. "Apply Rhythm" cuts the phrase's notes along it;
// "Rhythm Mapper" can also move them, one onset onto each of its notes.
void apply_rhythm_variation_describe(PhraseController& controller);
void rhythm_mapper_variation_describe(PhraseController& controller);

// These two carry a melody, in the controller's `phrase_def`. "Apply Melody" works it into the phrase;
// "Apply Shape" plays it in the phrase's rhythm.
void apply_melody_variation_describe(PhraseController& controller);
void apply_shape_variation_describe(PhraseController& controller);
