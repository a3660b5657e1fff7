#pragma once

#include "framework/array.h"

#include <cstdint>
#include <string_view>

class MyChord;
class Scale;
struct PhraseNoteEvent;

// Flags of a pitch that say how its offset is meant. They change no note, but stored phrases have them.
constexpr uint32_t offset_in_semitones = 0x10;
constexpr uint32_t offset_in_steps = 0x40;

// A pitch that follows the harmony, such as "the second chord tone, an octave up". A PitchResolver turns it
// into a MIDI note. The fields are those of a PhraseNoteEvent.
struct PitchReference {
    uint32_t flags = 0;
    int8_t pitch_index = 0;
    int8_t step_offset = 0;
    int8_t semitone_offset = 0;
    int8_t octave_offset = 0;

    bool operator==(const PitchReference&) const = default;

    // Gives the event this pitch. Of its own flags it keeps only selection and lock.
    void ApplyTo(PhraseNoteEvent& event) const;
};

// What a pitch reference counts from.
enum class PitchKind {
    scale_degree,
    chord_tone, // the nearest one, and semitones beside it
    chord_tone_and_steps, // with steps of the scale in place of semitones when the note belongs to it
    bass,
    bass_and_steps,
    absolute,
};

// The pitch reference that resolves to this MIDI note in this chord and scale. The chord's notes must be
// built. Chord and scale may be null or empty: chord tones then fall back to the bass, and the other kinds to
// an absolute note.
PitchReference encode_note_as_pitch_reference(
    PitchKind kind, int note, const MyChord* chord, const Scale* scale);

// Gives an event that sounds as this MIDI note in this chord and scale the same pitch in another kind.
void change_pitch_kind(
    PhraseNoteEvent& event, PitchKind kind, int note, const MyChord& chord, const Scale& scale);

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
