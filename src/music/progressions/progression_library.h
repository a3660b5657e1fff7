#pragma once

#include "framework/library/database.h"
#include "music/progressions/progression.h"

// The progressions that the user can lay over a phrase, in groups such as "Major Scale Formulas".
// Each item's payload is a ChordProgression.
class ChordProgressionDB : public Database2 {
public:
    ChordProgressionDB() = default;
    ~ChordProgressionDB() override { Save(); }

    // "chordcount"; "chordlist", as "I - IV - V"; "length" in quarter notes; "namewithlength", as "Blues
    // (48)"; "complexity", the sum of its chords'; "progkind": 1 degrees in major, 2 in minor, 4 absolute
    // chords.
    bool ItemPropertyText(const DatabaseItem& item, std::string_view key, PString& text) const override;

protected:
    ItemResult ParseItem(DatabaseItem& item, const PropertyList& record) override;
    bool WriteItem(const DatabaseItem& item, PropertyList& record) override;
    void WriteHeader(PropertyList& file) override;
};

// Null while no libraries are loaded.
extern ChordProgressionDB* progression_library;
