#pragma once

#include "context/quorvane_context.h"

// What a step of a gesture may change, and the next step takes back.
struct QuorvaneContext::Checkpoint {
    PhraseState state;
    std::shared_ptr<const PhraseHarmony> harmony;
    BeatTiming notes_groove;
    int markov_base_note;
    LastOperation operation;
    rnd_context random;
};

// The context's side of a Gesture.
struct QuorvaneContext::Drag {
    const Gesture* gesture;
    Checkpoint press;
    bool is_in_step = false;
    bool pushes = false; // a call of the last step wanted to
};
