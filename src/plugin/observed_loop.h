#pragma once

#include "plugin/host_block.h"

// The loop in which a host plays without telling so, as Qtractor does. Its blocks run on over the loop's end,
// and a later one begins as far behind the start.
class ObservedLoop {
public:
    // A loop that the host names. After a change of tempo Ardour goes on to turn after as many samples as
    // before it, while its beats begin anew at the end that it names.
    struct Named {
        double start = 0;
        double length = 0;
        double frames = 0; // its length before the change
    };

    // For a block that doesn't go on from the last one. True when the host went round in between; the loop is
    // known from then on. Any other jump ends that. The host may run on over its end by so many frames.
    bool LeadsBack(const HostBlock& last, const HostBlock& next, int longest_overrun);
    bool LeadsBack(const HostBlock& last, const HostBlock& next, const Named& named);
    void Forget() { *this = {}; }

    // The host's beats began anew, so many beats earlier.
    void MoveBack(double beats);

    // Whether the host may go round behind what it plays from one beat to the other. One that began behind
    // the end, and plays on, has left the loop.
    bool MayLeadBack(double from, double to, double beats_per_frame) const
    {
        return start_ < end_ && (from < end_ || to < end_ + latest_turn_ * beats_per_frame);
    }

    double Start() const { return start_; } // in beats, like the others
    double End() const { return end_; }
    double Overrun() const { return overrun_; } // how far the host ran on over the end

private:
    double start_ = 0;
    double end_ = 0;
    double overrun_ = 0;
    double latest_turn_ = 0; // so many frames behind the end
};
