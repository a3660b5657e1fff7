#pragma once

#include "framework/library/database.h"
#include "music/progressions/progression.h"

// The progressions that the user can lay over a phrase, in groups such as "Major Scale Formulas".
// Each item's payload is a ChordProgression.
class ChordProgressionDB : public Database2 {
public:
    ChordProgressionDB() = default;
    ~ChordProgressionDB() override { Save(); }

protected:
    ItemResult ParseItem(DatabaseItem& item, const PropertyList& record) override;
    bool WriteItem(const DatabaseItem& item, PropertyList& record) override;
    void WriteHeader(PropertyList& file) override;
};

// Null while no libraries are loaded.
extern ChordProgressionDB* progression_library;
