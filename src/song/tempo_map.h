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
    TimeSignature time_signature;
    int64_t start_sample = 0; // these two are the map's work
    int64_t sample_count = 0;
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

    // Changes, for the audio thread too. Positions in samples mean other ticks afterwards.

    void SetSampleRate(int sample_rate);
    void SetHostTempo(float tempo); // where the song follows the host; above 0

    // Conversions. Before the first and behind the last stretch time goes on at their tempo. In a map without
    // stretches everything is 0: play nothing from one.

    int64_t TicksToSamples(int tick) const;
    int SamplesToTicks(int64_t sample) const; // the nearest tick; 0 before the first stretch

    // A position in beats, as the host counts them, of the first time signature.
    int64_t HostPositionToSamples(double position) const;

    float TempoAt(int tick) const;

private:
    const tempomapentry& EntryAt(int tick) const;
    void LaySamples();

    std::vector<tempomapentry> entries_;
    int sample_rate_ = default_sample_rate;
};
