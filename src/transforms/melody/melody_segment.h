#pragma once

#include "music/ticks.h"
#include "transforms/melody/melody_variation.h"

// A stretch of a melody: it plays one motif, changed in its own way. Times are in ticks.
struct MelodySegment {
    static constexpr int no_motif = 0; // motifs are numbered from 1

    // Bits of `transform_flags`
    static constexpr int reverse = 1;
    static constexpr int invert = 2;

    // Bits of `range_mode`. With either, the notes that begin in the range go.
    static constexpr int cut = 1; // the note before ends where the range begins
    static constexpr int tie = 2; // it is held through the range

    // Values of `length_mode`. One above 0 is legato too, but with notes of that length at most.
    static constexpr int keep_lengths = 0;
    static constexpr int legato = -1;

    int melody_motif = 1; // without one the segment is silent
    int rhythm_motif = 1; // lends the melody its rhythm
    int length = ticks_per_whole;
    int time_shift = 0;
    int transpose = 0; // in steps of the scale
    int transform_flags = 0;
    float interval_factor = 1; // widens the melody around its first note
    int range_start = -1; // negative: no range
    int range_end = -1; // negative: the segment's end
    int range_mode = cut;
    TArray<MelodyVariation> variations{}; // in the order of their codes

    // Not stored: MelodyEditorSettings::ApplyScale hands them down

    int steps_per_octave = 0;
    int length_mode = keep_lengths;
    float velocity = 1;

    // What the last Apply found, in steps; not stored

    int first_note = 0; // before reversing and inverting
    int lowest_note = 60; // these two only when it inverted
    int highest_note = 72;
    bool variations_applied = true;

    // Null when the segment has none.
    const MelodyVariation* FindVariation(MelodyVariation::Code code) const;

    // Adds the variation with a fresh seed. One that is there already stays as it is.
    MelodyVariation& SetVariation(MelodyVariation::Code code, int p1, int p2 = 0, int p3 = 0);

    // Makes the segment's notes of those of its motif. The notes of the segment before, where there are any,
    // get the approach notes, and this segment's length mode and velocity.
    enum class Variations {
        applied,
        skipped, // and with them the range, the length mode and the velocity
    };
    void Apply(NoteList& notes, NoteList* previous, Variations with = Variations::applied);

private:
    void Transform(NoteList& notes);
    void Invert(NoteList& notes);
    void LeadIn(NoteList& previous, const NoteList& notes) const;
    void CutOrTieRange(NoteList& notes) const;
    void SetLengthsAndVelocity(NoteList& notes) const;
};
