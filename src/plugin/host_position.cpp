#include "plugin/host_position.h"

#include "song/tempo_map.h"

#include <cmath>

namespace {

// Hosts that start at a whole beat may say that they are a little beside it.
double snap_to_beat(double position)
{
    double behind_beat = position + 0.00005 - std::floor(position + 0.00005);
    return behind_beat < 0.0001 ? std::floor(position + 0.0001) : position;
}

// Hosts work out their positions from samples, and those shouldn't become one less on the way back.
int64_t to_samples(double position, const TempoMap& time)
{
    constexpr double rounding_errors = 1e-7;
    return time.HostPositionToSamples(position + rounding_errors);
}

// Hosts round their loops and positions to samples, each in its own way. Places that are less than this many
// ticks apart mean the same.
constexpr double half_tick = 0.5;

bool is_same_place(double tick, double other)
{
    return std::abs(tick - other) < half_tick;
}

double to_ticks(int64_t sample, const TempoMap& time)
{
    return time.TicksAt(static_cast<double>(sample));
}

}

// The host's loop, in its beats and in samples of the song.
struct HostPosition::Loop {
    double start_beat = 0;
    double end_beat = 0;
    int64_t start = 0;
    int64_t end = 0;

    static std::optional<Loop> Of(const HostTransport& host, const TempoMap& time)
    {
        double start_beat = std::max(host.loop_start, 0.0);
        Loop loop = {
            start_beat, host.loop_end, to_samples(start_beat, time), to_samples(host.loop_end, time)};
        return host.is_looping && loop.start < loop.end ? std::optional(loop) : std::nullopt;
    }
};

HostPosition::Plan HostPosition::Follow(const HostTransport& host, int frames, const Song& song)
{
    Plan plan;
    if (!host.is_playing || !song.time) {
        is_playing_ = false;
        plan.stretches.Add({.is_playing = host.is_playing, .frames = frames});
        return plan;
    }

    Place place{host.sample_position, host.position};
    bool is_start = !is_playing_ || (place.sample < last_.sample && !has_wrapped_);
    if (is_start && place.sample >= 1 && place.sample <= 4) { // some hosts leave out the first few
        frames += static_cast<int>(place.sample);
        place = {};
        last_position_ = 0;
    }
    int offset = 0;
    if (!is_playing_ && place.sample < 0) { // pre-roll
        offset = static_cast<int>(std::min<int64_t>(-place.sample, frames));
        plan.stretches.Add({.frames = offset});
        if (offset == frames)
            return plan;
        frames -= offset;
        place = {};
    }

    plan.has_new_tempo = (TakeTempo(host.tempo) || song.has_new_time) && is_playing_;
    std::optional<Loop> loop = Loop::Of(host, *song.time);
    bool was_playing = is_playing_;
    bool begins_round = was_playing && loop && MeetLoop(place, *loop, song);
    if (was_playing)
        GoOn(place, plan.has_new_tempo || begins_round, song);
    else
        Start(place, song);
    last_ = place;
    last_host_beat_ = was_playing ? host.position : place.beat;

    int64_t position = SongPosition(song, was_playing && !plan.has_new_tempo && !begins_round);
    AddStretches(plan, {true, position, offset, frames, begins_round}, loop, song);
    return plan;
}

void HostPosition::Start(Place& place, const Song& song)
{
    is_playing_ = true;
    place.beat = snap_to_beat(place.beat);
    AnchorAt(place, song);
    if (song.start) {
        lead_ = song.time->TicksToSamples(*song.start) - song_anchor_;
        song_anchor_ += lead_;
    }
}

// Moves a place at the loop's end to its start. True when a round begins with the block: the last one has
// not begun it already.
bool HostPosition::MeetLoop(Place& place, const Loop& loop, const Song& song) const
{
    const TempoMap& time = *song.time;
    double start = to_ticks(loop.start, time);
    double end = to_ticks(loop.end, time);
    auto is_at = [&](double tick) {
        return is_same_place(to_ticks(to_samples(place.beat, time), time), tick);
    };

    // A host that started behind its loop just goes on.
    bool has_passed_end = place.beat >= loop.end_beat && last_host_beat_ < loop.end_beat;
    bool is_about_to_wrap = is_at(end) && is_same_place(expected_tick_, start);
    if (has_passed_end || is_about_to_wrap)
        place.beat = loop.start_beat;
    return is_at(start) && is_same_place(expected_tick_, end);
}

void HostPosition::GoOn(Place& place, bool must_anchor, const Song& song)
{
    constexpr double longest_step = 1; // in quarter notes

    bool goes_back = place.sample < last_.sample;
    if (goes_back && !has_wrapped_)
        place.beat = snap_to_beat(place.beat);
    bool jumps = goes_back || place.beat < last_.beat || place.beat > last_.beat + longest_step;
    if (must_anchor || has_wrapped_ || jumps)
        AnchorAt(place, song);
}

// Where the block begins. Rounding may put that just before the last stretch, which would pass for a jump
// back and strike its notes again.
int64_t HostPosition::SongPosition(const Song& song, bool goes_on) const
{
    int64_t position = song_anchor_ + last_.sample - host_anchor_;
    if (goes_on && is_same_place(to_ticks(position, *song.time), to_ticks(last_position_, *song.time)))
        return std::max(position, last_position_);
    return position;
}

// Cuts the playing part of the block wherever the host comes to the end of its loop.
void HostPosition::AddStretches(Plan& plan, Stretch rest, const std::optional<Loop>& loop, const Song& song)
{
    const TempoMap& time = *song.time;
    int64_t host_place = to_samples(last_.beat, time);
    has_wrapped_ = false;
    while (loop && last_.beat < loop->end_beat) {
        // The tick that is nearest to the loop's end is the first one behind the loop.
        rest.limit = std::llround(time.SamplesAt(to_ticks(loop->end + lead_, time) - half_tick));
        if (host_place + rest.frames <= loop->end || plan.stretches.Count() == Plan::most_stretches - 1)
            break;
        Stretch before_end = rest;
        before_end.frames = static_cast<int>(loop->end - host_place);
        if (before_end.frames > 0)
            plan.stretches.Add(before_end);
        rest = {true, loop->start, rest.offset + before_end.frames, rest.frames - before_end.frames, true};
        host_place = loop->start;
        lead_ = 0;
        has_wrapped_ = true;
    }
    plan.stretches.Add(rest);
    last_position_ = rest.position;
    expected_tick_ = to_ticks(host_place + rest.frames, time);
}

void HostPosition::AnchorAt(const Place& place, const Song& song)
{
    host_anchor_ = place.sample;
    song_anchor_ = to_samples(place.beat, *song.time);
    lead_ = 0;
}

// True when it differs from the last one.
bool HostPosition::TakeTempo(double tempo)
{
    constexpr double smallest_change = 0.001;
    if (tempo <= 0 || std::abs(tempo - tempo_) <= smallest_change)
        return false;
    tempo_ = tempo;
    return true;
}
