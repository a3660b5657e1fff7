#pragma once

#include "music/progression.h"

#include <memory>
#include <mutex>
#include <vector>

// The progressions that the user can lay over a phrase, in groups such as "Major Scale Formulas".
// Any thread may read them while progressions come and go.
class ChordProgressionDB {
public:
    struct Item {
        PString group;
        std::shared_ptr<const ChordProgression> progression;
    };

    ChordProgressionDB();
    ~ChordProgressionDB();

    // Puts these progressions in the place of all others.
    void ReplaceProgressions(std::vector<Item> items);

    // The progressions at this moment, in the library's order. Keep the pointer while you walk over them.
    std::shared_ptr<const std::vector<Item>> Progressions() const;

private:
    mutable std::mutex items_lock_; // held only to copy or replace the pointer
    std::shared_ptr<const std::vector<Item>> items_;
};

// Null while no libraries are loaded.
extern ChordProgressionDB* progression_library;
