#pragma once

#include "music/ticks.h"

#include <cstdint>
#include <vector>

// A stretch of a song with one tempo and one time signature
struct tempomapentry {
    int start = 0; // in ticks, like the length
    int length = 0;
    float tempo = 120; // quarter notes per minute
    bool follows_host = false; // the tempo is the host's
    TimeSignature time_signature = {};
    int64_t start_sample = 0; // the map computes these two
    int64_t sample_count = 0;

    bool operator==(const tempomapentry&) const = default;
};

// Converts between the ticks of a song and the samples in which it is heard. A plain value: the song's map
// never changes but is replaced, the audio thread has one of its own.
class TempoMap {
public:
    static constexpr int default_sample_rate = 48000;

    TempoMap() = default;

    // The stretches follow each other without gaps.
    TempoMap(std::vector<tempomapentry> entries, int sample_rate);

    const std::vector<tempomapentry>& Entries() const { return entries_; }
    int SampleRate() const { return sample_rate_; }

    // Changes, for the audio thread too. When they give true, positions in samples mean other ticks
    // afterwards.

    bool SetSampleRate(int sample_rate);
    bool SetHostTempo(float tempo); // where the song follows the host; above 0

    // Conversions. Before the first and behind the last stretch time goes on at their tempo. In a map without
    // stretches everything is 0: play nothing from one.

    int64_t TicksToSamples(int tick) const;
    int SamplesToTicks(int64_t sample) const; // the nearest tick; 0 before the first stretch

    // A position in beats, as the host counts them, of the first time signature.
    int64_t HostPositionToSamples(double position) const;

    float TempoAt(int tick) const;
    bool FollowsHost() const; // anywhere

    // Exact conversions, for whoever goes on playing while the tempo changes or a loop comes round: nothing
    // is rounded that could add up.

    double SamplesAt(double tick) const;
    double TicksAt(double sample) const;
    double SampleCount(int from, int to) const; // how long the ticks [from, to) last

    // The first tick that sounds at the sample or later; at most the end of the longest song.
    int FirstTickFrom(int64_t sample) const;

    bool operator==(const TempoMap&) const = default;

private:
    const tempomapentry& EntryAt(int tick) const;
    const tempomapentry& EntryAtSample(double sample) const;
    void LaySamples();

    std::vector<tempomapentry> entries_;
    int sample_rate_ = default_sample_rate;
};
