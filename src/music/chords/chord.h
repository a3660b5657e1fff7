#pragma once

#include "framework/fixed_array.h"
#include "framework/string.h"
#include "music/chords/voicing.h"

#include <cstdint>
#include <span>

class PBuffer;
class Scale;

enum class Triad { other, major, minor, diminished, augmented };

// Where a pitch lies relative to the nearest tone of a chord or scale:
// pitch = that tone + 12 * octave + offset. The index is -1 when there are no tones.
struct NearestTone {
    int index = -1;
    int offset = 0; // semitones
    int octave = 0;
};

// How chord symbols name the root and the bass.
enum class ChordNaming {
    notes = 0, // C#m7
    degrees = 1, // #Im7
    qualities = 2, // #i7: a small numeral says minor
    functions = 3, // T, Sp, D
    without_root = 4, // m7, for scale-relative chords
    as_stored = 15, // degrees for scale-relative chords, notes for others
};

// A chord: its spelling, its tones above the root, their voicing, and its place on a chord track.
//
// The root is a pitch class, or a degree of the scale when the chord is scale-relative: then it follows the
// scale. A plain value of public fields; copies and moves are complete. BuildNotes makes the notes that
// sound.
class MyChord {
public:
    static constexpr int max_tones = 32;

    MyChord() = default;

    // C major.
    static MyChord Major();

    // From a symbol such as "Bbm7/F"; what can't be read is C major.
    static MyChord FromText(std::string_view text);

    // Whether all of the text is such a symbol.
    static bool IsSymbol(std::string_view text);

    // A chord on C from its intervals above the root. The name "tmp", for "no chord yet", gives C major.
    static MyChord FromNotes(std::string_view name, std::span<const int16_t> intervals);

    // From ascending MIDI notes. The first gives the root and the octave.
    static MyChord FromMidiNotes(std::string_view name, std::span<const int16_t> notes);

    // Spelling

    PString name; // "Minor 7th"
    PString aliases; // symbol suffixes between commas; the first is the one that is printed, and may be empty
    int root = 0;
    int bass = -1; // of a slash chord; -1 = the root is the bass
    int root_alteration = 0; // semitones beside the scale degree
    int bass_alteration = 0;
    bool scale_relative = false; // root and bass are degrees: places in Scale::DegreeNotes
    bool enabled = true;
    bool absolute_notes = false; // the intervals are MIDI notes
    int octave = -1; // of the root, counted from MIDI note 0; -1 = none, it sounds from note 60 on

    FixedArray<int16_t, max_tones> intervals; // semitones above the root, ascending, the first normally 0
    float harmony = 0; // mean consonance of the intervals, up to 1: see ComputeHarmony

    // Place on a chord track or in a progression, in ticks

    int position = 0;
    int length = 0;

    // Notes, made by BuildNotes

    FixedArray<int16_t, max_tones> tones; // one MIDI note for each interval
    FixedArray<int16_t, max_tones> voiced_notes; // what sounds, ascending

    // Which entry of the voicing made a voiced tone, and by how many octaves it moved it.
    struct VoicedTone {
        int16_t note;
        int8_t entry;
        int8_t shift;
    };
    // Ascending; an entry with several shifts stands with its first. Empty without a voicing.
    FixedArray<VoicedTone, max_tones> voiced_tones;

    void Reset() { *this = MyChord(); }
    void SetMajor() { *this = Major(); }

    // Becomes a copy that is enabled, whatever the other one is. Null gives the empty chord.
    void CopyFrom(const MyChord& other);
    void CopyFromPointer(const MyChord* other);

    // Takes everything but position and length.
    void CopyAssign(const MyChord& other);

    // Takes name, aliases and intervals, and keeps everything else, the voicing too.
    void SetType(const MyChord& type);

    // Questions

    bool HasNotes() const { return !name.IsEmpty() && !intervals.IsEmpty(); }
    bool IsValid() const { return HasNotes() && enabled; }

    // Whether both are the same harmony with the same voicing. Octave, position and length may differ.
    bool Equals(const MyChord& other) const;

    // Whether root and intervals are the same once the degrees are resolved.
    bool SameNotes(const MyChord& other, const Scale* scale) const;

    // Whether every tone of the other chord is, in some octave, one of this chord.
    bool ContainsChord(const MyChord& other, const Scale* scale) const;

    // Whether the note is a chord tone in any octave; gives the place of its interval.
    bool ContainsPitchClass(int note, const Scale* scale, int* interval_index = nullptr) const;

    bool HasInterval(int interval) const;
    Triad TriadKind() const;
    int PitchClassMask() const; // see pitch_class.h

    // The MIDI note of the bass, or of the root without one.
    int GetBassPitch(const Scale* scale) const;

    // The voiced note that the pitch lies nearest to, in any octave.
    NearestTone NearestChordTone(int pitch) const;

    // The MIDI note that a voicing gets for an extension: the built chord's own fourth to seventh tone, or
    // where it has fewer, the one that the scale offers. -1 when the notes aren't built.
    enum class Extension { seventh = 1, ninth, eleventh, thirteenth };
    int ExtensionTone(Extension extension, const Scale* scale) const;

    // Why a name by degree or function may mislead in this scale.
    struct ScaleMisfit {
        bool chord_outside_scale = false;
        bool not_seven_notes = false;
        bool neither_major_nor_minor = false; // the triad on the scale's root

        bool operator==(const ScaleMisfit&) const = default;
    };
    ScaleMisfit MisfitIn(const Scale& scale) const;

    // How unusual the chord is: a triad costs 2 or 3, a ninth 200, far extensions 1000.
    int Complexity() const;

    // Edits

    void AddInterval(int interval); // not twice, and not into a full chord
    void RemoveInterval(int interval);
    void ComputeHarmony(); // after a change of the intervals

    // A value from 12 on is folded to its pitch class; from 24 on it also sets the octave.
    void SetRootFromNote(int note);

    // Scales

    // Fills `tones` and the voiced notes. A scale-relative chord needs a scale, and its root is put back into
    // it.
    void BuildNotes(const Scale* scale);

    // From degrees to pitch classes. Without a scale, or one without notes, nothing happens.
    // A root that is raised beyond B, such as B sharp, lies an octave higher: TakeOctave says whether a chord
    // that has no octave gets one for that.
    enum class TakeOctave { no, yes };
    void ResolveScaleDegrees(const Scale* scale, TakeOctave take_octave = TakeOctave::no);

    // From pitch classes to degrees. False when the chord doesn't fit the scale; when not even its root has a
    // degree there, it stays as it is.
    bool MakeScaleRelative(const Scale& scale);

    // Voicing: see voicing.h for the text

    // Voices the chord as the text says. Where it lists several octaves for a tone, one sounds and the others
    // are kept as alternatives. An empty text removes the voicing.
    void SetVoicingText(std::string_view text);

    // The same, but a tone sounds in every octave that the text lists for it.
    void SetVoicingTextCompileOnly(std::string_view text);

    PString GetVoicingText() const;
    const CompiledVoicing& GetCompiledVoicing() const { return compiled_voicing_; }
    const VoicingAlternatives& GetVoicingAlternatives() const { return voicing_alternatives_; }

    // Makes the lowest voiced note the bass.
    void SetBassFromLowestNote(const Scale* scale);

    // Puts the chord where its voices move least from the previous chord, whose notes must be built.
    // The chord's own octave and voicing come back with UndoInversion; until then it keeps the inversion.
    void ChooseClosestInversion(const MyChord& previous, const Scale* scale);
    void UndoInversion();

    // Puts a chord without an octave where guitars play it.
    void ToGuitarVoicing();

    // Symbols and names

    // Becomes the chord that a symbol such as "Bbm7/F" names, or C major when nothing of it can be read.
    // Position, length and octave come from the chord library's record.
    void ParseSymbol(std::string_view text);

    struct SymbolParts {
        bool bass = true;
        bool octave = false;
        bool unicode = false; // ♯ and ♭, when the user wants them too
        bool voicing = true; // its name in brackets
    };
    // In bytes, for views that set the parts of a symbol in different types
    struct SymbolPlaces {
        int suffix = 0; // behind the root
        int end = 0; // before the voicing's name
    };
    // "C#m7/E"
    PString FormatName(
        ChordNaming naming, const Scale* scale, SymbolParts parts, SymbolPlaces* places = nullptr) const;

    // "C# Minor 7th/E". A chord that has an octave shows it behind its root: "C#3 Minor 7th/E".
    enum class ShowOctave { when_named_by_notes, always };
    PString GetName(ChordNaming naming, const Scale* scale,
        ShowOctave show_octave = ShowOctave::when_named_by_notes) const;

    // The suffix of its symbol, such as "m7": the first alias.
    PString GetShortName() const;

    // The symbol written with the alias of that index: "C-7" for "Cm7". Empty when there is no such alias.
    enum class ShowBass { no, yes };
    PString SymbolWithAlias(int alias, ShowBass show_bass, const Scale* scale) const;

    // Storage. Reading gives -1 and leaves the chord alone when there is no chord at the buffer's position.
    // The notes aren't stored.

    void WriteBinary(PBuffer& buffer) const;
    int ReadBinary(PBuffer& buffer);

private:
    // The pitch class of the root; a degree needs a scale.
    int ResolvedRoot(const Scale* scale) const;

    // The pitch classes of the tones that BuildNotes would make.
    int ToneMask(const Scale* scale) const;

    // The MIDI note of the root, which the intervals count from.
    int RootNote(const Scale* scale) const;

    // Makes the voiced notes from the tones.
    void ApplyVoicing(const Scale* scale);

    PString voicing_text_;
    CompiledVoicing compiled_voicing_;
    VoicingAlternatives voicing_alternatives_;

    bool is_inverted_ = false;
    int own_octave_ = -1; // these two while it is inverted
    PString own_voicing_text_;
};

// Semitones that the voices move between two chords whose notes are built.
int chord_voicing_distance(const MyChord& chord, const MyChord& previous);

// The number by which chord symbols call an interval above the root: 9 for 14 semitones.
int interval_to_degree_number(int interval);
