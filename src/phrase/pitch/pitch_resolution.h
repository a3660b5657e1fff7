#pragma once

#include "framework/fixed_array.h"
#include "music/chords/chord.h"
#include "music/scales/scale.h"

#include <span>

struct PhraseNoteEvent;

// How a phrase is moved up or down within its harmony: by that many semitones, as closely as the mode allows.
// Absolute notes move by exactly so many in every mode.
struct Transposition {
    // The numbers are stored with phrases. One that isn't listed is kept, and leaves chords and scales alone.
    enum class Mode {
        none = 0,
        inversions = 1, // the chord is inverted, and each tone keeps its number: the first is still the root
        sorted_inversions = 2, // the chord is inverted, and its tones are numbered from the lowest again
        octaves = 3, // to the nearest whole octave
    };
    using enum Mode;

    Transposition() = default;
    Transposition(Mode transposition_mode, int semitones);

    Mode mode = none;
    int amount = 0;
};

// Transposes a chord in place.
void transpose_voicing(std::span<int> notes, Transposition transposition);

// As above, always by inversions. The bass follows by octaves: down below the chord, or up above it.
void transpose_voicing_with_bass(std::span<int> notes, int& bass, Transposition transposition);

// The degree that a degree of the scale becomes.
int shift_scale_degree(int degree, const Scale& scale, Transposition transposition);

// For each degree of the scale the note that it plays once transposed, in semitones above the root.
Scale::Notes transpose_scale_notes(const Scale& scale, Transposition transposition);

// The note that an event plays in a harmony.
struct ResolvedPitch {
    // Values of pitch_class_kind
    static constexpr uint8_t outside_harmony = 0;
    static constexpr uint8_t in_scale = 1; // but not in the chord
    static constexpr uint8_t in_chord = 2;

    int note; // a MIDI note, or unplaceable_note
    uint8_t pitch_class_kind = outside_harmony;
    bool beyond_chord = false; // see PhraseResolving::sound_beyond_chord
};

// How PitchResolver::ForPhrase treats the chord.
struct PhraseResolving {
    bool keep_voicing = false; // the transposition doesn't move the chord's tones, as on a guitar
    bool sound_beyond_chord = false; // note_chord_only notes that the chord lacks sound too, and are marked
};

// What becomes of a note_chord_only note whose tone the chord lacks.
enum class BeyondChord { silent, sounds };

// Turns pitch references into MIDI notes against one chord and one scale. Make it once for all notes that
// share them; that takes no memory from the heap, and neither does resolving.
// The chord's notes must be built. A chord without notes makes every event an unplaceable_note, and a scale
// without notes every scale degree.
class PitchResolver {
public:
    // For single notes, as edits and voice leading need them. The transposed chord is numbered from the
    // lowest tone in every mode.
    static PitchResolver ForNotes(const MyChord& chord, const Scale& scale, Transposition transposition,
        BeyondChord beyond = BeyondChord::silent);

    // For phrases as they are played.
    static PitchResolver ForPhrase(
        const MyChord& chord, const Scale& scale, Transposition transposition, PhraseResolving how = {});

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

// The MIDI note that a single event plays; unplaceable_note when it has none, or when the chord or the scale
// is null. The chord's notes must be built.
int resolve_event_pitch(const PhraseNoteEvent& event, const MyChord* chord, const Scale* scale,
    Transposition transposition = {}, BeyondChord beyond = BeyondChord::silent);
