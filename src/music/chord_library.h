#pragma once

#include "framework/list.h"
#include "music/chord.h"

#include <memory>
#include <mutex>
#include <span>
#include <vector>

// The chord types that the program knows: every chord name comes from here. The first match wins, in the
// order of the library's files.
//
// Any thread may look things up while chords come and go: lookups read an index that never changes and is
// replaced whole. They answer with copies whose root is set; when nothing is found, the result is false and
// `found` stays as it was. Sets of pitch classes are masks: see pitch_class.h.
class ChordDB {
public:
    ChordDB();
    ~ChordDB();

    // Puts these chords in the place of all others.
    void ReplaceChords(std::vector<MyChord> chords);

    // The chords at this moment, with root C. Keep the pointer while you walk over them.
    std::shared_ptr<const std::vector<MyChord>> Chords() const;

    // Capitals don't matter.
    bool GetChordByName(std::string_view name, MyChord& found) const;

    // By the suffix of a symbol, such as "m7". Of its capitals only "M" matters.
    bool GetChordByAlias(std::string_view suffix, MyChord& found) const;

    // The chord with exactly these pitch classes. The preferred root (-1 = none) is tried on all chords
    // before any other root.
    bool FindByMask(int mask, int preferred_root, MyChord& found) const;

    // The least complex chord that has all these pitch classes, on the preferred root if there is one.
    bool FindSimplestContaining(int mask, int preferred_root, MyChord& found) const;

    // Appends every chord on every root that has all these pitch classes, its notes built. "Major", "Minor"
    // and "5th" are left out.
    void ListContaining(int mask, TObjectList<MyChord*>& list) const;

    // Names the chord that these MIDI notes form, the lowest first: by its shape, then, if wished, as a
    // voicing of a known chord, else by its intervals. Without `keep_octave` it has none.
    MyChord FindOrCreateByNotes(std::span<const uint8_t> notes, bool keep_octave, bool match_voicings) const;

    // The name of a chord that isn't in the library: "(R-b3-5)".
    static PString NewChordName(std::span<const int16_t> intervals);

private:
    struct Index;
    std::shared_ptr<const Index> CurrentIndex() const;

    mutable std::mutex index_lock_; // held only to copy or replace the pointer
    std::shared_ptr<const Index> index_;
};

// Null while no libraries are loaded.
extern ChordDB* chord_library;

// The chord with another's tones, named by the library: for chords whose intervals the user edits.
MyChord find_or_create_chord_like(const MyChord& chord);
