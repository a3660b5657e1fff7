#pragma once

#include "framework/array.h"

#include <cstdint>

// One event of a Markov chain, learned or generated: a note, or a chord that is folded into its top note.
// Times are in ticks.
struct MarkovNote {
    // A note of a chord, relative to the top note
    struct ChordNote {
        int16_t note = 0; // semitones from the top note
        int8_t alteration = 0;
        int8_t level = 0; // added to the top note's level byte, it gives this note's
        int length = 0;
        int step_time = 0; // from the chord's start to this note's
        int16_t source_note = 0;

        bool operator==(const ChordNote&) const = default;
    };

    int16_t note = 0; // a step of the MarkovScale
    int8_t alteration = 0; // semitones from that step to a note outside the scale
    int8_t level = 0; // the level byte of the phrase's note, so accents are negative
    int length = 0;
    int step_time = 0; // up to the next event
    int group_length = 0; // of a chord: the longest of its notes but the first
    int top_offset = 0; // from a chord's start to its top note's
    TArray<ChordNote> chord_notes{}; // empty for a single note
    int16_t source_note = 0; // the MIDI note that was learned
    int start = 0; // in the learned phrase; not stored

    bool operator==(const MarkovNote&) const = default;
};

using MarkovSequence = TArray<MarkovNote>;
