#pragma once

#include "music/ticks.h"

#include <array>

class PBuffer;

// Where a position in a beat lies when the beat has another length. To the nearest tick: rounded down, notes
// would come earlier with every change of the groove.
int stretch_in_beat(int position, int old_length, int new_length);

// A groove: where the beats of each bar begin. A moved beat takes what lies around it along.
class BeatTiming {
public:
    static constexpr int max_beats = 16;

    BeatTiming() { SetTimeSignature({4, 4}); }

    bool operator==(const BeatTiming&) const = default;

    // The beats in ticks from the start of the bar, and behind the last one the bar's end.
    std::array<int, max_beats + 1> positions{};

    // Another signature makes all beats even again; the same one changes nothing.
    void SetTimeSignature(TimeSignature signature);
    TimeSignature GetTimeSignature() const { return signature_; }

    // Convert a position from straight time to this groove, and back. Without a valid signature it stays.

    int GridToGroove(int position) const;
    int GrooveToGrid(int position) const; // a position that lies in no beat stays

    // Storing. Reading gives 0, or -1 and no change.

    void Write(PBuffer& target) const;
    int Read(PBuffer& source);

private:
    bool IsStraight(int beat) const;

    TimeSignature signature_;
};
