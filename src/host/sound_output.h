#pragma once

#include <fluidsynth/types.h>
#include <functional>
#include <memory>
#include <span>
#include <thread>
#include <vector>

// As FluidSynth names them.
struct SoundDevice {
    const char* driver;
    const char* alsa_device = nullptr; // null = the usual one
};
constexpr SoundDevice usual_sound_devices[] = {{"pulseaudio"}, {"alsa"}};

// Asks for sound on a thread of its own, as the first device wants it that there is. Without any it asks at
// the same pace, and nobody hears it.
class SoundOutput {
public:
    // Adds to both channels, which come with silence. They may be shorter than a block, or many times as
    // long.
    using Source = std::function<void(std::span<float> left, std::span<float> right)>;

    SoundOutput(Source source, int sample_rate, int block_size,
        std::span<const SoundDevice> devices = usual_sound_devices);
    ~SoundOutput() = default; // nobody asks any more
    SoundOutput(const SoundOutput&) = delete;

    bool HasDevice() const { return driver_ != nullptr; }

private:
    void Open(const SoundDevice& device, int sample_rate, int block_size);
    void RunInSilence(std::chrono::nanoseconds length, const std::stop_token& end);

    const Source source_;
    std::unique_ptr<fluid_settings_t, void (*)(fluid_settings_t*)> settings_;
    std::unique_ptr<fluid_audio_driver_t, void (*)(fluid_audio_driver_t*)> driver_;

    // Without a device
    std::vector<float> unheard_[2];
    std::jthread silence_;
};
