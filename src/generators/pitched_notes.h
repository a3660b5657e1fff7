#pragma once

// What the generators of melodies and accompaniment need beside generator.h: pitches that refer to the
// harmony, and notes made of them.

#include "generators/generator.h"
#include "phrase/pitch/pitch_reference.h"

// Bits of PhraseController::flags that sort generators for whoever offers them. They change no note.
struct GeneratorTrait {
    enum : uint32_t {
        moves_in_steps = 0x40, // each note follows from the one before
        plays_a_line = 0x80,
        has_own_editor = 0x4000000,
        follows_rules = 0x40000000,
    };
};

// Flags of generated chord tones: one that always sounds, and one that is silent where the chord lacks it
constexpr uint32_t any_chord_tone = note_highlighted | note_chord_tone;
constexpr uint32_t optional_chord_tone = any_chord_tone | note_chord_only;

// The octave offset stops at the ends of its byte, far beyond what sounds.
constexpr PitchReference moved_by_octaves(PitchReference pitch, int octaves)
{
    pitch.octave_offset = static_cast<int8_t>(std::clamp(pitch.octave_offset + octaves, -128, 127));
    return pitch;
}

// The index is a signed byte and wraps like one.
constexpr PitchReference make_pitch(uint32_t flags, int index, int octaves = 0)
{
    return moved_by_octaves({.flags = flags, .pitch_index = static_cast<int8_t>(index)}, octaves);
}

constexpr PitchReference highlighted(PitchReference pitch)
{
    pitch.flags |= note_highlighted;
    return pitch;
}

// Replaces the note's pitch and all its flags.
void set_pitch(PhraseNoteEvent& note, const PitchReference& pitch);

// Appends a copy of `note` with that pitch.
PhraseNoteEvent& add_note(PhraseNoteList& notes, PhraseNoteEvent note, const PitchReference& pitch);

// A new note with the onset's time, length and level, but none of its curves or articulations.
PhraseNoteEvent plain_note(const PhraseNoteEvent& onset);

// The instance's notes, emptied and as long as the phrase, whatever length the controller has.
PhraseNoteList& begin_whole_phrase(PhraseInstance& instance);

// The instance's notes as a copy of its rhythm, with one middle C for each start.
PhraseNoteList& begin_single_line(PhraseInstance& instance);

// The index of the note that begins nearest to the tick; of two, the first. The list has notes.
int nearest_onset(const PhraseNoteList& notes, int tick);
