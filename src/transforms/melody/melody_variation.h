#pragma once

#include "framework/random.h"
#include "phrase/notes/basic_notes.h"

// Stored pitches and intervals count as this many steps at most, in either direction.
constexpr int widest_melody_interval = 255;

// A small random change to the notes of a melody segment. It draws from a copy of its seed, so it makes the
// same change each time.
struct MelodyVariation {
    // What it does, and what its three parameters mean. A segment runs its variations in this order.
    enum class Code : int32_t {
        displace_rhythm = 100, // lengthens (0 or 1); moves an onset (0 or 1); ticks, or 0 for what fits
        transpose_notes = 400, // how often; 0 up, 1 down, 2 either way; steps
        merge_onsets = 500, // how often
        split_onsets = 600, // how often
        connecting_notes = 700, // how many; their side, a ConnectingSide; their length in ticks
        approach_notes = 800, // how many (1 or 2); their length in ticks
    };

    // Where a connecting note lies, one step from the note that it leads to
    enum class ConnectingSide { approaching, opposite, above, below };

    Code code = Code::displace_rhythm;
    int enabled = 0;
    int p1 = 0;
    int p2 = 0;
    int p3 = 0;
    float stored_values[2] = {}; // mean nothing to us, but are stored
    rnd_context seed{};

    // Changes a segment's own notes, which approach notes don't.
    void Apply(NoteList& notes, int steps_per_octave) const;

    // Approach notes replace the end of the segment before, and lead to that step.
    void ApplyToPrevious(NoteList& previous, int target_step) const;
};
