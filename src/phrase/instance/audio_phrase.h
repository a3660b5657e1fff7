#pragma once

#include "phrase/services.h"

#include <cstdint>
#include <vector>

// What an audio phrase plays, at the rate of the audio output. Never changed once it is loaded.
struct AudioSamples {
    int channels = 0;
    std::vector<float> values; // one for each channel, frame by frame

    // For drawing: the largest values of the first channel.
    static constexpr int peaks_per_second = 128;
    std::vector<float> peaks;

    int FrameCount() const { return static_cast<int>(values.size()) / channels; }
};

// Whole-number samples of 16, 24 or 32 bits as -1 to 1. Those of any other width are silence.
void convert_pcm_samples(const uint8_t* source, const AudioFile::Format& format, int count, float* target);
