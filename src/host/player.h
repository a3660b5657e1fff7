#pragma once

#include "host/sound_output.h"
#include "host/synthesizer.h"

class PluginHost;

// Runs a plug-in's blocks for as long as it lives, and makes heard what the plug-in plays and sends.
class Player {
public:
    Player(PluginHost& host, int sample_rate, int block_size,
        std::span<const SoundDevice> devices = usual_sound_devices);

    // Why nobody hears anything; null when all is well.
    const char* Problem() const;

private:
    void PlayPeriod(std::span<float> left, std::span<float> right);
    void PlayBlock(std::span<float> left, std::span<float> right);

    PluginHost& host_;
    const size_t block_size_;
    Synthesizer synthesizer_;
    SoundOutput output_;
};
