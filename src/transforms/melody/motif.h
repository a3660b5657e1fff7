#pragma once

#include "phrase/notes/basic_notes.h"
#include "transforms/melody/melody_options.h"

enum class RhythmFeel : int32_t {
    straight,
    triplet, // three notes in the time of two quarters
    swing, // off-beat eighths come late
    off_beat, // the whole rhythm comes an eighth late
};

// How the rhythm of a motif is made
struct MotifRhythmOptions {
    static constexpr int modern_random = 4; // see MotifRhythm for all generators

    float density = 0.2f; // notes for each eighth
    int generator = 0;
    float probability = 0.5f; // the expectedness of "Probabilistic Rhythm"
    int modern_parameter = 1; // not 0: "Modern Random Rhythm" uses sixteenths
    rnd_context seed;

    // Reading gives 0, or -1 and no change.

    void Write(PBuffer& target) const;
    int Read(PBuffer& source);
};

// A motif: a short melody in steps of the scale, and the options that it was made with
struct NoteListWithOptions {
    NoteList notes;
    MelodyOptions melody_options;
    MotifRhythmOptions rhythm_options;
};

// A rhythm of that many ticks. The same options give the same; without the generators it is empty.
NoteList generate_motif_rhythm(int length, const MotifRhythmOptions& options, RhythmFeel feel);

// Moves all notes, and removes those that then lie outside the list.
void shift_notes(NoteList& notes, int ticks);

// Swing moves what lies on an off-beat eighth to the last third of its beat.
constexpr int swing_ticks = 42;

constexpr bool is_off_beat(int tick)
{
    return tick % ticks_per_quarter == eighth_note;
}

// The note keeps its end, unless it is too short for that.
void swing_start(BasicNote& note);
