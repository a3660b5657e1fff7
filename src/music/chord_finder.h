#pragma once

#include "music/chord_index.h"
#include "music/sounding_notes.h"

#include <memory>

// Names what sounds by the chords of the library. Sets of pitch classes are masks: see pitch_class.h.
class ChordFinder {
public:
    // Without a library nothing has a name. `context` may be null: see detect_chords.
    explicit ChordFinder(const PitchClassWeights* context);

    // The chord with exactly these pitch classes, on the lowest pitch if there is one. F G B, which is a
    // chord of its own in the library, counts as the G7 that lacks a tone.
    ChordMatch FindExact(int pitch_classes, int lowest_pitch) const;

    // A chord of root and fifth gets the third that the context has.
    ChordMatch GiveThird(ChordMatch chord) const;

    // The chord that a few notes are most likely part of, by the context.
    ChordMatch Complete(int pitch_classes, int lowest_pitch);

    // The simplest chord that has most of what sounds. Leaving notes out has its price: that of leaving out
    // everything, by the part of the time for which they sound.
    struct Explanation {
        ChordMatch chord;
        float cost = 0; // its price and how unusual the chord is: a triad costs 2, a ninth 200
    };
    Explanation Explain(const SoundingSection& section, int pitch_classes, float price_of_everything);

private:
    ChordMatch CompleteNote(int root) const;
    ChordMatch FindLikeliest(int pitch_classes, int lowest) const;
    int Unlikelihood(ChordMatch chord, int pitch_classes, int lowest) const;
    bool IsInContext(int pitch) const { return context_ && (*context_)[pitch_class(pitch)] > 0; }

    std::shared_ptr<const ChordIndex> index_;
    const PitchClassWeights* context_;
    std::unordered_map<int, ChordMatch> likeliest_; // found before
};
