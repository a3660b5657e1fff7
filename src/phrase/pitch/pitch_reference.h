#pragma once

#include "framework/array.h"

#include <cstdint>
#include <string_view>

class MyChord;
class Scale;
struct PhraseNoteEvent;

// The pitch of a note as the harmony names it: what a PhraseNoteEvent has in its fields of the same names.
struct PitchReference {
    uint32_t flags = 0;
    int8_t pitch_index = 0;
    int8_t step_offset = 0;
    int8_t semitone_offset = 0;
    int8_t octave_offset = 0;

    bool operator==(const PitchReference&) const = default;

    // Only selection and lock stay of the event's own flags.
    void ApplyTo(PhraseNoteEvent& event) const;
};

enum class PitchKind {
    scale_degree,
    chord_tone, // the nearest one, and semitones beside it
    chord_tone_and_steps, // with steps of the scale in place of semitones when the note belongs to it
    bass,
    bass_and_steps,
    absolute,
};

// Names a MIDI note within a harmony, so that it resolves to the same note there. The chord's notes must be
// built. Without what the kind counts from, the next that there is stands in: the bass for chord tones, the
// MIDI note for the others. Both chord and scale may be null.
PitchReference encode_note_as_pitch_reference(
    PitchKind kind, int note, const MyChord* chord, const Scale* scale);

// Reads which notes a generator plays, in the order written: "#1,#-1,(#4),B+IV,V,C#4".
//
//     #1  #-1  #     chord tones from the lowest, from the highest, and the highest
//     (#4)           only if the chord has it
//     B              the bass
//     V              a degree of the scale
//     Bb4            a note
//
// All but the last may go on with "+1oct", "-II" (steps of the scale) and "+3" (semitones), in that order.
// What means nothing is skipped. Gives at least one pitch: the lowest chord tone.
TArray<PitchReference> parse_note_selection(std::string_view text);
