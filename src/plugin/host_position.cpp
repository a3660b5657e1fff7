#include "plugin/host_position.h"

#include "song/tempo_map.h"

#include <algorithm>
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

// Before the project's start the song waits for it, whatever its tempo.
int64_t start_of(const HostBlock& block, const TempoMap& time)
{
    return block.beat < 0 ? std::llround(block.beat / block.beats_per_frame) : to_samples(block.beat, time);
}

// For a loop that ends at that sample of the song: the tick that is nearest to it is the first one behind the
// loop.
int64_t limit_at(double position, const TempoMap& time)
{
    constexpr double farthest = 1e15; // hosts may say anything
    return position < farthest ? std::llround(time.SamplesAt(time.TicksAt(position) - 0.5)) : INT64_MAX;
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

    TakeTempo(host.tempo);
    HostBlock block = {host.sample_position, host.position, frames, tempo_ / 60 / song.time->SampleRate()};
    Loop loop = NamedLoop(host, block);
    if (!loop.IsEmpty() && !(loop.IsSame(loop_) && block.beats_per_frame == last_.beats_per_frame))
        observed_loop_.Forget();
    const bool is_further_part = is_playing_ && IsFurtherPart(block);
    if (is_further_part)
        block.beat = NextPart();
    const bool goes_on = is_further_part || (is_playing_ && GoesOn(block, loop));
    auto begin_at_zero = [&](int new_frames) {
        block = {.frames = new_frames, .beats_per_frame = block.beats_per_frame};
    };
    if (!goes_on && block.sample >= 1 && block.sample <= 4) // some hosts leave out the first few
        begin_at_zero(frames + static_cast<int>(block.sample));
    int offset = 0;
    if (!is_playing_ && block.sample < 0) { // pre-roll
        offset = static_cast<int>(std::min<int64_t>(-block.sample, frames));
        plan.stretches.Add({.frames = offset});
        if (offset == frames)
            return plan;
        begin_at_zero(frames - offset);
    }

    int missed = 0;
    if (goes_on)
        GoOn(block, song);
    else if (is_playing_)
        missed = Jump(block, loop, song);
    else
        Start(block, song);
    plan.has_new_tempo = goes_on && song.has_new_time;
    is_playing_ = true;
    has_wrapped_ &= is_further_part;
    last_ = is_further_part ? last_.With(block) : block;
    told_beat_ = host.position;
    loop_ = loop;
    AddStretches(plan, block.beat, {true, position_, offset, block.frames, !goes_on, missed}, *song.time);
    return plan;
}

void HostPosition::TakeTempo(double tempo)
{
    constexpr double smallest_change = 0.001;
    if (tempo > 0 && std::abs(tempo - tempo_) > smallest_change)
        tempo_ = tempo;
}

bool HostPosition::Loop::IsSame(const Loop& other) const
{
    return !IsEmpty() && is_same_beat(start, other.start) && is_same_beat(end, other.end);
}

// Empty when the host names none.
HostPosition::Loop HostPosition::NamedLoop(const HostTransport& host, const HostBlock& block) const
{
    Loop loop = {std::max(host.loop_start, 0.0), host.loop_end};
    if (!host.is_looping || loop.Length() < block.beats_per_frame)
        return {};
    const bool is_known = is_playing_ && loop.IsSame(loop_);
    loop.first_frames = is_known ? loop_.first_frames : loop.Length() / block.beats_per_frame;
    return loop;
}

// Some hosts divide a block, for example at each key that is played, and tell the same beat for all its
// parts. Where the longest block isn't known, the samples show that it is no new one.
bool HostPosition::IsFurtherPart(const HostBlock& block) const
{
    const int longest = longest_block_ > 0 ? longest_block_ : longest_sane_block;
    return block.beat == told_beat_ && last_.frames + block.frames <= longest
        && (longest_block_ > 0 || last_.IsFollowedInSamplesBy(block));
}

// The beat where it begins. A round that ended with the part before it is over.
double HostPosition::NextPart() const
{
    const bool is_in_loop = !loop_.IsEmpty() && last_.beat < loop_.end;
    return is_in_loop ? std::min(next_beat_, std::nextafter(loop_.end, loop_.start)) : next_beat_;
}

// Whether the block follows from the last one. A place that the host tells from behind the end of its loop is
// moved into the next round.
bool HostPosition::GoesOn(HostBlock& block, const Loop& loop) const
{
    bool has_passed_end = has_wrapped_ || block.beat >= loop.end;
    if (loop.IsSame(loop_) && last_.beat < loop.end && has_passed_end
        && is_same_beat(block.beat, last_.End()))
        block.beat = loop.start + std::max(block.beat - loop.end, 0.0);
    if (BeginsRound(block, loop))
        return false;

    // The tempo may have changed anywhere inside the last block.
    double at_new_tempo = next_beat_ + last_.frames * (block.beats_per_frame - last_.beats_per_frame);
    double earliest = has_wrapped_ ? loop_.start : std::min(next_beat_, at_new_tempo);
    double latest = std::max(next_beat_, at_new_tempo);
    bool is_where_expected = block.beat > earliest - half_tick && block.beat < latest + half_tick;
    return is_where_expected || GoesOnInSamples(block);
}

// The last round ended with the last block.
bool HostPosition::BeginsRound(const HostBlock& block, const Loop& loop) const
{
    return loop.IsSame(loop_) && is_same_beat(next_beat_, loop.end) && is_same_beat(block.beat, loop.start);
}

// For hosts whose beats are rough
bool HostPosition::GoesOnInSamples(const HostBlock& block) const
{
    constexpr double longest_step = 1; // in quarter notes, beside the block

    return !has_wrapped_ && block.beats_per_frame == last_.beats_per_frame
        && last_.IsFollowedInSamplesBy(block) && block.beat >= last_.beat
        && block.beat <= last_.End() + longest_step;
}

void HostPosition::Start(HostBlock& block, const Song& song)
{
    block.beat = snap_to_beat(block.beat);
    position_ = song.start ? song.time->TicksToSamples(*song.start) : start_of(block, *song.time);
    observed_loop_.Forget();
}

void HostPosition::GoOn(const HostBlock& block, const Song& song)
{
    const bool follows_beats = block.beat < 0 || (song.has_new_time && song.time->FollowsHost());
    if (follows_beats && !song.start)
        position_ = start_of(block, *song.time);
    else if (song.has_new_time)
        position_ = std::llround(song.time->SamplesAt(tick_));
    else if (GoesOnInSamples(block))
        position_ += block.sample - last_.sample - last_.frames;
}

// Gives the number of samples by which the song is behind the start of a round that began in the last block.
int HostPosition::Jump(HostBlock& block, const Loop& loop, const Song& song)
{
    block.beat = snap_to_beat(block.beat);
    position_ = start_of(block, *song.time);
    int64_t start = position_;
    if (BeginsRound(block, loop)) {
        start = to_samples(loop.start, *song.time);
        observed_loop_.MoveBack(loop.Length());
    } else if (LeadsBack(block, loop)) {
        start = to_samples(observed_loop_.Start(), *song.time);
        if (!song.time->FollowsHost())
            position_ = start + std::lround(observed_loop_.Overrun() / last_.beats_per_frame);
    }
    return static_cast<int>(std::max<int64_t>(position_ - start, 0));
}

bool HostPosition::LeadsBack(const HostBlock& block, const Loop& loop)
{
    if (loop.IsEmpty())
        return observed_loop_.LeadsBack(last_, block, longest_block_);
    return observed_loop_.LeadsBack(last_, block, {loop.start, loop.Length(), loop.first_frames});
}

// Cuts the playing part of the block wherever the host comes to the end of its loop.
void HostPosition::AddStretches(Plan& plan, double beat, Stretch rest, const TempoMap& time)
{
    while (!loop_.IsEmpty() && beat < loop_.end) {
        double frames_left = (loop_.end - beat) / last_.beats_per_frame;
        rest.limit = limit_at(static_cast<double>(rest.position) + frames_left, time);
        if (frames_left > rest.frames - 0.5 || plan.stretches.Count() == Plan::most_stretches - 1)
            break;
        Stretch before_end = rest;
        before_end.frames = static_cast<int>(std::lround(frames_left));
        if (before_end.frames > 0)
            plan.stretches.Add(before_end);
        rest = {.is_playing = true,
            .position = to_samples(loop_.start, time),
            .offset = rest.offset + before_end.frames,
            .frames = rest.frames - before_end.frames,
            .jumps = true};
        beat = loop_.start + (before_end.frames - frames_left) * last_.beats_per_frame;
        has_wrapped_ = true;
        observed_loop_.MoveBack(loop_.Length());
    }
    next_beat_ = beat + rest.frames * last_.beats_per_frame;
    if (observed_loop_.MayLeadBackAt(next_beat_, last_.beats_per_frame)) {
        // What begins behind its end waits until the host goes back or on.
        double frames_left = (observed_loop_.End() - beat) / last_.beats_per_frame;
        rest.limit = std::min(rest.limit, limit_at(static_cast<double>(rest.position) + frames_left, time));
    }
    plan.stretches.Add(rest);
    position_ = rest.position + rest.frames;
    tick_ = time.TicksAt(static_cast<double>(position_));
}
