#pragma once

class PhraseController;

// "Velocity Generator" takes the velocities from a wave or a ramp, and keeps a graph of it for the user.
void velocity_generator_variation_describe(PhraseController& controller);
