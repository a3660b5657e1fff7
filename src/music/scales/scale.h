#pragma once

#include "framework/fixed_array.h"
#include "framework/string.h"
#include "music/chords/chord.h"
#include "music/pitch_class.h"

#include <array>
#include <optional>

class PBuffer;

// Which scales a search considers: those that belong to any of the chosen families.
struct ScaleFamilies {
    bool major_minor = false;
    bool harmonic = false; // harmonic major and minor
    bool melodic = false;
    bool modes = false; // Ionian to Locrian
    bool chromatic = false;
    bool others = false; // every scale but the chromatic one
    bool seven_notes = false;

    static constexpr ScaleFamilies All() { return {.chromatic = true, .others = true}; }
};

// What the key signature of a scale has. Only major and minor scales have a preference.
enum class FlatPreference { either = -1, sharps = 0, flats = 1 };

// The library's names for the scales that begin on the seven degrees of the major scale.
inline constexpr std::array<std::string_view, 7> scale_mode_names = {
    "Major", "Dorian", "Phrygian", "Lydian", "Mixolydian", "Minor", "Locrian"};

// A scale: a root and up to twelve notes above it. A plain value; copies and moves are complete.
// Without notes it counts as no scale: nothing has a degree in it, and whatever asks it stays as it is.
//
// A scale that has more or fewer notes than seven may name its degrees after the notes of another one, so
// that a chord on the fifth above the root is V in the blues too. So there are two ways to count: the degrees
// of chords and spellings are places in DegreeNotes, the notes of a melody are places in `notes`.
//
// After a change of root, name or notes call BuildPitchClassMap.
class Scale {
public:
    static constexpr int max_notes = 12;
    using Notes = FixedArray<int16_t, max_notes>;

    Scale() = default;

    // Root C; "Major", "Minor", "Harmonic Major" and "Chromatic" have their notes, other names none.
    static Scale FromName(std::string_view name);

    // The library's scale for the second of scale_mode_names, C Dorian; C major when it hasn't got it.
    static Scale FromModeList();

    PString name;
    int root = 0; // pitch class
    Notes notes; // semitones above the root, ascending, the first 0
    Notes naming_notes; // what the degrees are named after, when it isn't `notes`
    Notes nochordbase_notes; // where no chord is offered
    int position = 0; // on a scale track, in ticks
    int length = 0;
    bool usable = true;
    MyChord chord; // what a scale named "Auto" follows

    void SetMajor() { *this = FromName("Major"); }
    void SetRoot(int pitch);

    // Becomes a copy that is usable and follows no chord, whatever the other one does.
    void CopyFrom(const Scale& other);

    // Questions

    bool IsUsable() const { return usable && !name.IsEmpty() && !notes.IsEmpty(); }

    // Whether root and notes agree. Two scales that can't be used are equal.
    bool Equals(const Scale& other) const;

    bool ContainsPitch(int pitch) const;
    int PitchClassMask() const; // see pitch_class.h
    bool HasInterval(int interval) const;

    // Whether all notes of the chord belong to the scale, built against it.
    bool FitsChord(const MyChord& chord) const;

    Triad TriadQuality() const; // of the triad on the root: major, minor or other
    FlatPreference PrefersFlats() const;
    bool MatchesKinds(ScaleFamilies families) const;

    // Chord degrees and spelling

    const Notes& DegreeNotes() const { return naming_notes.IsEmpty() ? notes : naming_notes; }

    // How a pitch class is spelled: a degree, and the semitones that it lies above (sharp) or below (flat)
    // it.
    struct SpelledPitch {
        int8_t degree = -1; // -1: none is near
        int8_t alteration = 0;
    };
    SpelledPitch SpellPitch(int pitch) const { return pitch_class_map_[pitch_class(pitch)]; }

    // -1 in a scale without notes. A degree outside the scale counts as the nearest one, but when strict, one
    // above the last gives -1.
    enum class Degrees { clamped, strict };
    int DegreeToPitchClass(int degree, int alteration = 0, Degrees range = Degrees::clamped) const;

    void BuildPitchClassMap();

    // Melodies: notes of the scale

    // The note of the scale that is nearest to the pitch: its index in `notes`, and the octaves from the
    // scale that begins on MIDI note 60 + root.
    NearestTone PitchToDegree(int pitch) const;

    // How many steps of the scale lead from one pitch to another; negative downwards.
    int CountSteps(int from, int to) const;
    std::optional<int> CountStepsInScale(int from, int to) const; // none when `to` isn't in the scale

    // Moves a pitch by steps of the scale.
    // A pitch outside the scale stays, and so does one that is moved by whole octaves.
    int StepPitch(int pitch, int steps) const;

    // The chord on the root: major or minor, else the first of the library that fits.
    MyChord GetTonicChord() const;

    // Becomes the scale that the chord suggests, with the chord's position and length, and remembers the
    // chord. When the chord suggests no scale, only position and length change.
    void DeriveFromChord(const MyChord& chord);

    // "F# Minor", or "Auto (F# Minor)".
    PString GetDisplayName() const;

    // Storage. Reading gives -1 and leaves the scale alone when there is no scale at the buffer's position.
    // Place, chord and nochordbase_notes aren't stored.

    void WriteBinary(PBuffer& buffer) const;
    int ReadBinary(PBuffer& buffer);

private:
    std::array<SpelledPitch, 12> pitch_class_map_;
};
