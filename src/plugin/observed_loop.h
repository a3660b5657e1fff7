#pragma once

#include "plugin/host_block.h"

#include <optional>

// The loop in which a host plays without naming it. A block runs on over the loop's end, and the next one
// begins as far behind its start.
class ObservedLoop {
public:
    // For a block that doesn't go on from the last one. True when the host went round in between; the loop is
    // known from then on. Any other jump ends that.
    //
    // Some hosts name a loop and go back from elsewhere, after a change of tempo for example. That is
    // believed when they do it for the second time.
    bool LeadsBack(const HostBlock& last, const HostBlock& next, std::optional<double> named_start);
    void Forget() { *this = {}; }

    // Whether a host that begins a block there may go back at the loop's end, or at once.
    bool IsAhead(double beat) const { return start_ < end_ && beat < latest_turn_; }

    double Start() const { return start_; } // in beats, like the end
    double End() const { return end_; }

private:
    double start_ = 0;
    double end_ = 0;
    double latest_turn_ = 0; // a host that begins a block there has gone on

    // The last jump
    double from_ = 0;
    double to_ = 0;
};
