#pragma once

#include "music/ticks.h"

#include <optional>

// What a drag in the ruler makes of the loop range. The press decides what is held; after that the range
// depends only on where the pointer is, not on its way there. All ticks are snapped already.
class LoopDrag {
public:
    enum class Grip { new_range, edge, whole };

    // What a press beside the range does.
    enum class Beside { begins_anew, extends };

    // A press less than `reach` ticks from an edge takes that edge.
    LoopDrag(std::optional<TickRange> range, int pressed_tick, int reach, Beside beside);

    Grip GetGrip() const { return grip_; }

    // Never empty and never before tick 0.
    std::optional<TickRange> RangeAt(int tick) const;

private:
    Grip grip_ = Grip::new_range;
    int anchor_; // the edge that stays; when the whole range moves, the tick of the press
    TickRange at_press_;
};
