#pragma once

#include "music/ticks.h"
#include "views/roll/pitch_rows.h"

#include <algorithm>
#include <vector>

class PhraseNoteList;

// What is worth knowing about a list of notes that doesn't change, found in one pass. With it, painting and
// hit tests cost as much as there is to see, however long the list is.
class NoteIndex {
public:
    NoteIndex() = default;
    explicit NoteIndex(const PhraseNoteList& notes);

    std::optional<PitchRange> Pitches() const { return pitches_; } // none without notes
    const std::vector<int>& Selected() const { return selected_; }

    // Calls with the index of each note that sounds within the ticks, and of some of their neighbours.
    template <typename Visit> void ForEachNear(TickRange ticks, Visit visit) const
    {
        int first = 0;
        for (const TickRange& block : blocks_) {
            const int end = std::min(first + block_size, count_);
            if (block.start < ticks.end && block.end > ticks.start) {
                for (int index = first; index < end; index++)
                    visit(index);
            }
            first = end;
        }
    }

private:
    static constexpr int block_size = 64;

    int count_ = 0;
    std::vector<TickRange> blocks_; // from the earliest start to the latest end of each run of notes
    std::optional<PitchRange> pitches_;
    std::vector<int> selected_;
};
