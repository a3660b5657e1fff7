#pragma once

#include "music/chords/chord.h"
#include "music/pitch_class.h"

#include <array>
#include <string>
#include <unordered_map>
#include <vector>

// A chord of the library on a root. It refers to the index that it comes from.
struct ChordMatch {
    const MyChord* type = nullptr; // with root C; null = nothing was found
    int root = 0;

    explicit operator bool() const { return type; }

    // Whether both have the same root and intervals.
    bool operator==(const ChordMatch& other) const;

    int CountTones() const { return type ? type->intervals.Count() : 0; }

    // A copy on its root; a major chord when nothing was found.
    MyChord Chord() const;
};

// False for "Sus 2 b5", "Flat 5th" and "Minor Add 4th": whoever plays their three notes means a seventh that
// lacks one.
bool is_detected_type(const MyChord& type);

// The chord library at one moment, arranged for searching. It never changes, so any thread may look things
// up. Sets of pitch classes are masks: see pitch_class.h. The first match wins, in the order of the library.
class ChordIndex {
public:
    explicit ChordIndex(std::vector<MyChord> chords);

    const std::vector<MyChord>& Chords() const { return chords_; }

    // Capitals don't matter.
    ChordMatch ByName(std::string_view name) const;

    // By the suffix of a symbol, such as "m7". Of its capitals only "M" matters.
    ChordMatch ByAlias(std::string_view suffix) const;

    // The chord with exactly these pitch classes. The preferred root (-1 = none) is tried on all chords
    // before any other root.
    ChordMatch ByMask(int mask, int preferred_root) const;

    // The same among the types that played notes are named by: see is_detected_type.
    ChordMatch DetectedByMask(int mask, int preferred_root) const;

    // The least complex of these types that has all the pitch classes, on the preferred root if there is one.
    ChordMatch SimplestContaining(int mask, int preferred_root) const;

    // Calls back with every chord on every root on which it has all these pitch classes. "Major", "Minor" and
    // "5th" are left out.
    template <typename Callback> void ForEachContaining(int mask, Callback callback) const
    {
        for (size_t i = 0; i < chords_.size(); i++) {
            for (int root = 0; root < 12 && !is_basic_[i]; root++) {
                if (Contains(mask, static_cast<int>(i), root))
                    callback(ChordMatch{&chords_[i], root});
            }
        }
    }

private:
    struct Entry {
        int chord = -1; // -1 = none
        int root = 0;
    };
    using EntryOfMask = std::array<Entry, 1 << 12>;

    // For each mask the first chord that is it.
    struct ExactChords {
        EntryOfMask on_c;
        EntryOfMask on_any_root;

        void Add(int chord, int mask);
    };

    void AddMask(int chord);
    void AddNames(int chord);
    void FindSimplest();

    ChordMatch Match(Entry entry) const
    {
        return entry.chord < 0 ? ChordMatch() : ChordMatch{&chords_[entry.chord], entry.root};
    }

    ChordMatch OnRoot(const EntryOfMask& entries, int mask, int root) const;
    ChordMatch FindExact(const ExactChords& exact, int mask, int preferred_root) const;

    bool Contains(int mask, int chord, int root) const
    {
        return masks_[chord] != 0 && (mask & ~transpose_pitch_class_mask(masks_[chord], root)) == 0;
    }

    std::vector<MyChord> chords_;
    std::vector<int> masks_; // on root C
    std::vector<char> is_basic_;
    std::unordered_map<std::string, int> by_name_; // in lower case
    std::unordered_map<std::string, int> by_alias_;

    ExactChords exact_;
    ExactChords exact_detected_;

    // For each mask the least complex chord that has all of it, on root C and on any root.
    EntryOfMask simplest_;
    EntryOfMask simplest_on_any_root_;
};
