#pragma once

#include "framework/list.h"
#include "music/chords/chord.h"
#include "music/pitch_class.h"
#include "music/ticks.h"

#include <span>

// What chord detection sees of a note. Let it end one tick before the next one starts: a note that ends where
// a chord begins counts as touching it.
struct noteinfo {
    int start = 0; // ticks
    int end = 0;
    int pitch = 0;
};

// To be added up.
enum ChordDetectionOptions {
    // Pitch classes that sound for less than this part of a bar are passing notes, as long as three others
    // remain. One of the three, or none.
    chord_detection_drops_2_percent = 1,
    chord_detection_drops_5_percent = 2,
    chord_detection_drops_20_percent = 3,

    chord_detection_in_beats = 4, // chords may change within a bar
    chord_detection_of_two_notes = 8, // two pitch classes are enough for a chord
    chord_detection_of_thirds = 16, // they are, and a fifth gets the third that the context has
};

// Finds the chords of a phrase: a chord track without gaps from `start` on, made of chords of the library.
// Notes that are struck together are named chord by chord, anything else bar by bar. The notes may come in
// any order. The phrase ends with its last note, or at `end` if that is above 0 and earlier. Whoever detects
// often, as while the mouse drags, keeps `chords`: its memory is used again.
//
// `context` has a weight above 0 for each pitch class that belongs to the harmony around, such as the tones
// of the scale; it decides where the notes alone don't. It may be null.
void detect_chords(std::span<const noteinfo> notes, int start, int end, TObjectList<MyChord*>& chords,
    TimeSignature signature, int options, const PitchClassWeights* context);
