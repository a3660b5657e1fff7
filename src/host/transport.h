#pragma once

#include "plugin/host_transport.h"

#include <mutex>

// The transport of our host: a script or a person sets it on any thread while blocks go by. Positions are in
// quarter notes. It stands at 0, with 120 quarter notes a minute and 4/4.
class Transport {
public:
    explicit Transport(int sample_rate);

    HostTransport Now() const;

    void SetPlaying(bool is_playing);
    void MoveTo(double position);
    void SetTempo(double tempo); // above 0
    void SetSignature(int numerator, int denominator);
    void SetLoop(double start, double end, bool is_looping = true); // never when it has no length

    // Where the next block starts. One that crosses the end of the loop goes on at the loop's start.
    void MoveOn(int frames);

private:
    int64_t SampleAt(double position) const;
    void AnchorAt(double position, int64_t sample);

    const int sample_rate_;
    mutable std::mutex mutex_; // guards all below
    HostTransport now_;
    double anchor_position_ = 0; // that of the anchor sample, at the present tempo
    int64_t anchor_sample_ = 0;
};
