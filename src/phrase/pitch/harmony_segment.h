#pragma once

#include "music/chords/chord.h"
#include "music/scales/scale.h"

// A stretch of a song with one chord and one scale. It ends where the next one starts; what lies before the
// first or behind the last belongs to these.
struct HarmonySegment {
    int start = 0; // in ticks of the song
    MyChord chord; // its notes are built
    Scale scale;
};
