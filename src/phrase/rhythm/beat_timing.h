#pragma once

#include "music/ticks.h"

#include <array>

class PBuffer;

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

    // Between even beats and these. Without a valid signature positions stay.

    int GridToGroove(int position) const;
    int GrooveToGrid(int position) const; // what no beat holds stays

    // Storing. Reading gives 0, or -1 and no change.

    void Write(PBuffer& target) const;
    int Read(PBuffer& source);

private:
    bool IsStraight(int beat) const;

    TimeSignature signature_;
};
