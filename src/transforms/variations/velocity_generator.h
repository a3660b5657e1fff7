#pragma once

class PhraseController;

// "Velocity Generator" takes the velocities from a wave or a ramp, and computes a graph of the velocities
// that a settings panel can show.
void velocity_generator_variation_describe(PhraseController& controller);
