#include "plugin/observed_loop.h"

#include <algorithm>
#include <cmath>

// Users put loops on the grid: sixteenths or triplets.
static double distance_to_grid(double beat)
{
    constexpr double cells = 12; // of a beat
    return std::abs(beat - std::round(beat * cells) / cells);
}

bool ObservedLoop::LeadsBack(const HostBlock& last, const HostBlock& next, std::optional<double> named_start)
{
    bool is_repeated = is_same_beat(last.End(), from_) && is_same_beat(next.beat, to_);
    *this = {};
    from_ = last.End();
    to_ = next.beat;
    double start = named_start.value_or(std::floor(next.beat + half_tick));
    double behind_start = next.beat - start;
    if (next.beat >= last.beat || behind_start < -half_tick)
        return false;

    // When the tempo has changed too, it did so with the new round or with the new block.
    double behind_end = behind_start * last.beats_per_frame / next.beats_per_frame;
    if (distance_to_grid(from_ - behind_start) < distance_to_grid(from_ - behind_end))
        behind_end = behind_start;
    double end = from_ - behind_end;

    // Users go back as well, but seldom to right behind a beat, and mostly from somewhere beside the grid.
    constexpr double right_behind = 1.0 / 4;
    bool is_right_behind = behind_start > half_tick && behind_start < right_behind;
    bool is_on_grid = distance_to_grid(end) < half_tick;
    bool is_round = behind_end < last.Length() && (is_right_behind || is_on_grid);
    if (named_start)
        is_round = is_right_behind && is_repeated;
    if (!is_round)
        return false;

    constexpr int rounded_frames = 4;
    start_ = start;
    end_ = end;
    latest_turn_ = named_start ? from_ - half_tick : end + rounded_frames * last.beats_per_frame;
    return true;
}
