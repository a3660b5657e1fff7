#include "host/transport.h"

#include <cmath>

Transport::Transport(int sample_rate) : sample_rate_(sample_rate)
{
    now_.tempo = 120;
    now_.numerator = 4;
    now_.denominator = 4;
}

HostTransport Transport::Now() const
{
    std::lock_guard guard(mutex_);
    return now_;
}

void Transport::SetPlaying(bool is_playing)
{
    std::lock_guard guard(mutex_);
    now_.is_playing = is_playing;
}

void Transport::MoveTo(double position)
{
    std::lock_guard guard(mutex_);
    AnchorAt(position, SampleAt(position));
}

void Transport::SetTempo(double tempo)
{
    std::lock_guard guard(mutex_);
    now_.tempo = tempo;
    AnchorAt(now_.position, now_.sample_position);
}

void Transport::SetSignature(int numerator, int denominator)
{
    std::lock_guard guard(mutex_);
    now_.numerator = numerator;
    now_.denominator = denominator;
}

void Transport::SetLoop(double start, double end, bool is_looping)
{
    std::lock_guard guard(mutex_);
    now_.loop_start = start;
    now_.loop_end = end;
    now_.is_looping = is_looping && end > start;
}

void Transport::MoveOn(int frames)
{
    std::lock_guard guard(mutex_);
    if (!now_.is_playing)
        return;
    double before = now_.position;
    now_.sample_position += frames;
    now_.position = anchor_position_
        + static_cast<double>(now_.sample_position - anchor_sample_) * now_.tempo / 60 / sample_rate_;
    if (now_.is_looping && before < now_.loop_end && now_.position >= now_.loop_end) {
        double behind_end = std::fmod(now_.position - now_.loop_end, now_.loop_end - now_.loop_start);
        AnchorAt(now_.loop_start + behind_end, SampleAt(now_.loop_start + behind_end));
    }
}

int64_t Transport::SampleAt(double position) const
{
    return std::llround(position * 60 / now_.tempo * sample_rate_);
}

void Transport::AnchorAt(double position, int64_t sample)
{
    now_.position = anchor_position_ = position;
    now_.sample_position = anchor_sample_ = sample;
}
