#pragma once

#include "song/playback/midi_event.h"

#include <fluidsynth/types.h>
#include <memory>
#include <span>

// Makes MIDI heard, with the General MIDI sounds that the system has.
class Synthesizer {
public:
    explicit Synthesizer(int sample_rate);

    // False when the system has none: then all is silent.
    bool HasSounds() const { return has_sounds_; }

    // Adds the sound of the next frames. Each event is heard at its offset.
    void Render(std::span<const MidiEvent> events, std::span<float> left, std::span<float> right);

private:
    void Play(const MidiEvent& event);
    void AddSound(std::span<float> left, std::span<float> right);

    std::unique_ptr<fluid_settings_t, void (*)(fluid_settings_t*)> settings_;
    std::unique_ptr<fluid_synth_t, void (*)(fluid_synth_t*)> engine_;
    bool has_sounds_;
};
