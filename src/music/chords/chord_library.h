#pragma once

#include "framework/library/database.h"
#include "music/chords/chord.h"

#include <mutex>

class ChordIndex;

// How ChordDB::FindOrCreateByNotes names notes.
struct ChordFromNotesOptions {
    bool keep_octave = false; // the chord gets the octave of its root; otherwise it has none
    bool match_voicings = false; // inversions and spread voicings of a known chord count as that chord
};

// The chord types that the program knows: every chord name comes from here. The first match wins, in the
// order of the library's files.
//
// Any thread may look things up while chords come and go: lookups read an index that never changes and is
// replaced whole. They answer with copies whose root is set; when nothing is found, the result is false and
// `found` stays as it was. Sets of pitch classes are masks: see pitch_class.h.
class ChordDB : public Database2 {
public:
    ChordDB() : Database2(flat) { }
    ~ChordDB() override { Save(); }

    // For many lookups in a row, without copies: see chord_index.h. Keep the pointer while you use what it
    // finds.
    std::shared_ptr<const ChordIndex> Index() const;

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

    // Appends every chord, on every root, that has all these pitch classes, with its notes built. "Major",
    // "Minor" and "5th" are left out.
    void ListContaining(int mask, TObjectList<MyChord*>& chords) const;

    // The chord that these ascending MIDI notes form. One that the library doesn't know is named by its
    // intervals: see NewChordName.
    MyChord FindOrCreateByNotes(std::span<const uint8_t> notes, ChordFromNotesOptions options = {}) const;

    // The name of a chord that isn't in the library: "(R-b3-5)".
    static PString NewChordName(std::span<const int16_t> intervals);

    // The chord of such a name, which may lack its brackets. Any other text gives false.
    static bool ReadNewChordName(std::string_view name, MyChord& found);

    // "notecount", "aliases", "harmony", and "chordkind" for the highest extension: 1 triad, 2 sixth,
    // 4 seventh, 8 ninth, 16 eleventh, 32 thirteenth.
    bool ItemPropertyText(const DatabaseItem& item, std::string_view key, PString& text) const override;

protected:
    ItemResult ParseItem(DatabaseItem& item, const PropertyList& record) override;
    bool WriteItem(const DatabaseItem& item, PropertyList& record) override;
    void WriteHeader(PropertyList& file) override;

private:
    mutable std::mutex index_lock_; // held only to copy or replace the pointer
    mutable std::shared_ptr<const ChordIndex> index_;
    mutable int index_revision_ = 0;
};

// Null while no libraries are loaded.
extern ChordDB* chord_library;

// The chord with the type that the library gives its intervals: for chords whose intervals the user edits.
MyChord find_or_create_chord_like(const MyChord& chord);
