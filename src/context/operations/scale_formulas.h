#pragma once

#include "music/progressions/progression.h"
#include "music/scales/scale.h"
#include "music/ticks.h"

#include <memory>

// Formulas are the progressions of the library that are written in degrees of a major or a minor scale, such
// as "I - VIm - IV - V".

struct FormulaLength {
    int chords;
    bool or_more; // else more only when no formula has exactly so many
};

// A random one that suits the scale: a minor one when the triad on its root is minor. Null when there is
// none.
std::shared_ptr<const ChordProgression> pick_scale_formula(const Scale& scale, FormulaLength length);

// Turns a formula into the chords that it names in that key. Unless they have lengths, they share the beats
// of so many ticks.
void lay_out_formula(ChordProgression& chords, const Scale& scale, TimeSignature signature, int ticks);
