#pragma once

#include "music/ticks.h"

#include <vector>

class ChordProgression;

// How many beats each chord of a progression lasts when it fills this number of beats: lengths that suit the
// time signature, longer for the most consonant chords and shorter for the least consonant ones. The
// program's random generator decides between equals. When there are fewer beats than chords, the last chords
// get none.
std::vector<int> divide_into_beats(const ChordProgression& progression, TimeSignature signature, int beats);
