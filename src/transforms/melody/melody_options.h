#pragma once

#include "framework/array.h"
#include "framework/random.h"
#include "framework/string.h"
#include "music/ticks.h"

#include <array>
#include <optional>
#include <span>

class PBuffer;

// A pitch of the melody engine
struct scale_note_and_offset {
    int step = 0; // of the scale: 0 is the tonic, and negative steps lie below it
    int offset = 0; // semitones from there

    bool operator==(const scale_note_and_offset&) const = default;
};

// A chord that a melody follows. Its steps lie within one octave.
struct chord_note_degrees {
    int start = 0; // in ticks, like the length
    int length = 0;
    scale_note_and_offset root{};
    TArray<scale_note_and_offset> notes{};
};

// The first chord that sounds at the tick, else the last of all. Null without chords.
const chord_note_degrees* chord_at(std::span<const chord_note_degrees> chords, int tick);

// A stored number of steps per octave as it counts: up to 12, and 7 where there is none.
constexpr int usable_steps_per_octave(int stored)
{
    return stored < 1 ? 7 : std::min(stored, 12);
}

// How a melody goes on after a leap
enum class AfterLeap : int32_t {
    step_back, // or else leap back
    step_either_way,
    step_or_small_leap_back, // by the step probability
    leap_back,
    as_after_a_step,
};

// How likely the moves of a melody are. A weight of 0 forbids one.
struct ContourWeights {
    using Leaps = std::array<float, 11>; // of 2 to 12 steps
    static constexpr int smallest_leap = 2;

    Leaps up_leaps = {1, 0.6f, 0.2f};
    Leaps down_leaps = {1, 0.6f, 0.2f};
    std::array<float, 12> degrees = {
        1, 0.5f, 0.9f, 0.5f, 1, 0.6f, 0.3f, 0.5f, 0.5f, 0.5f, 0.5f, 0}; // to land on
};

// The rules by which generate_contour_melody gives a motif its pitches. A direction is 1 for upwards and -1
// for downwards.
struct MelodyOptions {
    // Bits of `chord_flags`
    static constexpr int start_on_root = 0x1;
    static constexpr int start_on_chord_note = 0x2;
    static constexpr int chord_notes_at_bar_start = 0x4;
    static constexpr int chord_notes_in_mid_bar = 0x8; // of bars with four or eight beats
    static constexpr int chord_notes_only = 0x10;

    float step_probability = 0.5f; // that steps are tried before leaps
    float repeat_probability = 0.2f; // that a note repeats the one before
    float return_probability = 0.2f; // that it goes back to the one before that
    AfterLeap after_leap = AfterLeap::step_back;
    ContourWeights weights;
    int steps_per_octave = 7;
    int start_degrees = 0; // bit i lets the melody begin on degree i
    int chord_flags = start_on_root | chord_notes_at_bar_start;
    rnd_context seed;
    int stored_word = 4; // means nothing to us, but is stored

    // Not stored

    int low_step = -7; // both belong to the range
    int high_step = 7;
    bool is_chord_aware = false; // whether the chord flags count
    TimeSignature time_signature;
    PString contour_text; // what the last melody did: see generate_contour_melody
    PString message_text; // for the user, when it couldn't begin as asked

    int DegreeOf(int step) const;
    int LastStep(int direction) const; // the end of the range
    bool IsBeyondRange(int step, int direction) const { return (step - LastStep(direction)) * direction > 0; }

    // Whether a note at that tick must belong to the chord.
    bool WantsChordNoteAt(int tick) const;

    // The nearest of a chord's notes above or below the pitch, as far as the range goes.
    std::optional<scale_note_and_offset> ChordNoteBeyond(
        std::span<const scale_note_and_offset> chord_notes, scale_note_and_offset pitch, int direction) const;

    // The weight of each leap from that step, times that of the degree on which it lands.
    ContourWeights::Leaps WeightLeaps(int direction, int step) const;

    // Reading gives 0, or -1 and no change.

    void Write(PBuffer& target) const;
    int Read(PBuffer& source);
};
