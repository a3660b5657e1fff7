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

bool is_looping(const HostTransport& host)
{
    return host.is_looping && host.loop_end > host.loop_start;
}

double loop_start(const HostTransport& host)
{
    return std::max(host.loop_start, 0.0);
}

}

HostPosition::Plan HostPosition::Follow(const HostTransport& host, int frames, const Song& song)
{
    Plan plan;
    if (!host.is_playing || !song.time) {
        is_playing_ = false;
        plan.stretches.Add({.is_playing = host.is_playing, .frames = frames});
        return plan;
    }

    Place place{host.sample_position, host.position};
    bool is_start = !is_playing_ || place.sample < last_.sample;
    if (is_start && place.sample >= 1 && place.sample <= 4) { // some hosts leave out the first few
        frames += static_cast<int>(place.sample);
        place = {};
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
    if (is_playing_)
        place = GoOn(place, host, song, plan.has_new_tempo);
    else
        Start(place, song);
    last_ = place;
    last_host_beat_ = host.position;

    AddStretches(plan, offset, frames, host, song);
    return plan;
}

// Of the playing part of the block. Behind the end of the host's loop it goes on at the loop's start.
void HostPosition::AddStretches(
    Plan& plan, int offset, int frames, const HostTransport& host, const Song& song)
{
    int64_t position = song_anchor_ + last_.sample - host_anchor_;
    int64_t loop_end = to_samples(host.loop_end, *song.time);
    if (is_looping(host) && follows_beats_ && position < loop_end && loop_end < position + frames) {
        int before_end = static_cast<int>(loop_end - position);
        plan.stretches.Add({true, position, offset, before_end});
        offset += before_end;
        last_.beat = loop_start(host);
        position = to_samples(last_.beat, *song.time);
        song_anchor_ = position - before_end;
        host_anchor_ = last_.sample;
        frames -= before_end;
    }
    plan.stretches.Add({true, position, offset, frames});
}

void HostPosition::Start(const Place& place, const Song& song)
{
    is_playing_ = true;
    AnchorAt({place.sample, snap_to_beat(place.beat)}, song);
    if (song.start) {
        song_anchor_ = song.time->TicksToSamples(*song.start);
        follows_beats_ = false;
    }
}

// Gives the place as it is, or as the host should have said it.
HostPosition::Place HostPosition::GoOn(
    Place place, const HostTransport& host, const Song& song, bool has_new_tempo)
{
    constexpr double longest_step = 1; // in quarter notes

    if (place.sample < last_.sample) {
        AnchorAt({place.sample, snap_to_beat(place.beat)}, song);
    } else if (has_new_tempo) {
        AnchorAt(place, song);
    } else if (is_looping(host) && place.beat >= host.loop_end && last_host_beat_ < host.loop_end) {
        place.beat = loop_start(host); // a host that started behind its loop just goes on
        AnchorAt(place, song);
    } else if (place.beat < last_.beat || place.beat > last_.beat + longest_step) {
        AnchorAt(place, song);
    }
    return place;
}

void HostPosition::AnchorAt(const Place& place, const Song& song)
{
    host_anchor_ = place.sample;
    song_anchor_ = to_samples(place.beat, *song.time);
    follows_beats_ = true;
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
