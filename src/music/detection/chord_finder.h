#pragma once

#include "music/chords/chord_index.h"
#include "music/detection/sounding_notes.h"

#include <memory>

// Names what sounds by the chords of the library. Sets of pitch classes are masks: see pitch_class.h.
class ChordFinder {
public:
    // Without a library nothing has a name. `context` may be null: see detect_chords.
    explicit ChordFinder(const PitchClassWeights* context);

    // The chord with exactly these pitch classes: on the lowest pitch, unless another root needs fewer tones.
    ChordMatch FindExact(int pitch_classes, int lowest_pitch) const;

    // The simplest chord that has them all, on the lowest pitch if there is one. What sounds least is left
    // out when there is none.
    ChordMatch FindSimplest(const SoundingSection& section, int pitch_classes) const;

    // A chord of root and fifth gets the third that the context has.
    ChordMatch GiveThird(ChordMatch chord) const;

    // The chord that a few notes are most likely part of, by the context; none when no type holds them.
    ChordMatch Complete(int pitch_classes, int lowest_pitch);

private:
    ChordMatch FindSimplest(int pitch_classes, int lowest_pitch) const;
    ChordMatch CompleteNote(int root) const;
    ChordMatch FindLikeliest(int pitch_classes, int lowest) const;
    int Unlikelihood(ChordMatch chord, int pitch_classes, int lowest) const;
    bool IsInContext(int pitch) const { return context_ && (*context_)[pitch_class(pitch)] > 0; }

    std::shared_ptr<const ChordIndex> index_;
    const PitchClassWeights* context_;
    std::unordered_map<int, ChordMatch> likeliest_; // found before
};
