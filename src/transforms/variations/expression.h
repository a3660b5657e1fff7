#pragma once

class PhraseController;
class PhraseInstance;
class PhraseNoteList;
struct controller_parameters;

// The variations that every track has.

// "Expression" computes the velocity of each note from its level and accent.
void expression_variation_describe(PhraseController& controller);
void expression_variation_function(
    PhraseController& controller, PhraseInstance& instance, const controller_parameters& context);

// "Audio Gain" only keeps a value: the track multiplies its samples with the first parameter.
void audio_gain_variation_describe(PhraseController& controller);

// Sets the velocities as "Expression" does before the user has changed it.
void apply_default_expression(PhraseNoteList& notes);
