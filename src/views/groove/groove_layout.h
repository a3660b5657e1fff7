#pragma once

#include "framework/geometry.h"
#include "phrase/rhythm/beat_timing.h"

#include <optional>

// Where the beats of a groove lie in a frame that is one bar wide. Each beat but the first has a row of its
// own for its handle, the second beat the lowest; below them is a row for labels. The groove's signature is
// valid.
class GrooveLayout {
public:
    GrooveLayout(const BeatTiming& groove, const PRect& frame, float row_height)
        : groove_(groove), frame_(frame), row_height_(row_height)
    {
    }

    // The more beats, the lower their rows.
    static float RowHeightFor(int beats);

    int CountBeats() const { return groove_.GetTimeSignature().numerator; }
    float GridX(int beat) const; // where it would be in straight time
    float BeatX(int beat) const { return TickToX(groove_.positions[beat]); }
    PRect HandleArea(int beat) const;
    std::optional<int> HandleAt(PPoint at) const;

    // The tick of a beat whose handle is dragged that many pixels, as far as its neighbours let it.
    int DraggedPosition(int beat, float distance) const;

private:
    double BarTicks() const;
    float TickToX(int tick) const;

    BeatTiming groove_;
    PRect frame_;
    float row_height_;
};

// By how many ticks a beat is late; negative when it is early.
int beat_offset(const BeatTiming& groove, int beat);

// With this beat on the grid, and with it the neighbours that it would pass on its way.
BeatTiming with_straight_beat(BeatTiming groove, int beat);
