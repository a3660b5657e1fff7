#pragma once

#include "framework/fixed_array.h"
#include "music/chords/chord.h"
#include "music/scales/scale.h"

#include <span>

struct PhraseNoteEvent;

// How a phrase is moved up or down within its harmony: by that many semitones, as closely as the mode allows.
// Absolute notes move by exactly so many in every mode.
struct Transposition {
    enum Mode {
        none = 0,
        inversions = 1, // tones leave the chord on one side and enter it on the other, but keep their numbers
        sorted_inversions = 2, // and are numbered from the lowest again
        octaves = 3, // to the nearest whole octave
    };

    Transposition() = default;
    Transposition(int transposition_mode, int semitones);

    int mode = none;
    int amount = 0;
};

// Transposes a chord in place.
void transpose_voicing(std::span<int> notes, Transposition transposition);

// As above, always by inversions. The bass follows by octaves: down below the chord, or up above it.
void transpose_voicing_with_bass(std::span<int> notes, int& bass, Transposition transposition);

// The degree that a degree of the scale becomes.
int shift_scale_degree(int degree, const Scale& scale, Transposition transposition);

// What the notes of the scale become, so that a melody can be read in them as before.
Scale::Notes transpose_scale_notes(const Scale& scale, Transposition transposition);

struct ResolvedPitch {
    int note; // a MIDI note, or unplaceable_note
    uint8_t pitch_class_kind = 0; // these two are for the event's field and flag of the same names
    bool beyond_chord = false;
};

// Turns pitch references into MIDI notes against one chord and one scale. Make it once for all notes that
// share them; that takes no memory from the heap, and neither does resolving.
// The chord's notes must be built. Without any, nothing has a place; without notes in the scale, no degree
// has.
class PitchResolver {
public:
    // For single notes, as edits and voice leading need them. The transposed chord is numbered from the
    // lowest tone in every mode.
    static PitchResolver ForNotes(const MyChord& chord, const Scale& scale, Transposition transposition);

    // For phrases as they are played. Instruments such as guitars keep the chord's voicing. With
    // `sound_beyond_chord`, notes sound that should only do so when the chord has them; they are marked.
    static PitchResolver ForPhrase(const MyChord& chord, const Scale& scale, Transposition transposition,
        bool keep_voicing, bool sound_beyond_chord);

    ResolvedPitch Resolve(const PhraseNoteEvent& event) const;

private:
    PitchResolver(const MyChord& chord, const Scale& scale, Transposition transposition);

    ResolvedPitch Place(const PhraseNoteEvent& event) const;
    ResolvedPitch PlaceChordTone(const PhraseNoteEvent& event) const;
    ResolvedPitch PlaceScaleDegree(const PhraseNoteEvent& event) const;
    bool IsInScale(int pitch) const;
    int MoveBySteps(int pitch, int steps) const;
    int FitToScale(int pitch, bool ties_go_up) const;

    FixedArray<int, MyChord::max_tones> voicing_;
    Scale::Notes degrees_; // transposed, unlike the masks
    int root_;
    int bass_;
    int absolute_shift_;
    int chord_mask_; // see pitch_class.h
    int scale_mask_;
    bool sound_beyond_chord_ = false;
    bool sound_below_chord_ = false;
};

// The MIDI note of a single event, or unplaceable_note; so it is without a chord or a scale. Here, too, the
// chord's notes must be built.
int resolve_event_pitch(
    const PhraseNoteEvent& event, const MyChord* chord, const Scale* scale, Transposition transposition = {});
