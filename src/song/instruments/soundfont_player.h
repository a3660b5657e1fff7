#pragma once

#include "framework/string.h"
#include "framework/threads/process_wide.h"
#include "song/playback/sequencer.h"

#include <array>
#include <span>
#include <vector>

struct LoadedSoundFont;

// Plays SoundFonts: messages on 32 channels in, stereo sound out. The process has one player, for as long as
// somebody has a SoundFont.
class SoundFontPlayer {
public:
    static constexpr int channel_count = 32;
    static constexpr int sample_rate = 44100;

    SoundFontPlayer();
    ~SoundFontPlayer();
    SoundFontPlayer(const SoundFontPlayer&) = delete;
    SoundFontPlayer& operator=(const SoundFontPlayer&) = delete;

    // Editing threads

    // Null when the file can't be read. Everybody who asks for the same path shares one.
    static std::shared_ptr<LoadedSoundFont> Load(const PString& path);

    // A channel without a program is silent, and keeps its own when the SoundFont has no such one.
    void ProgramSelect(const LoadedSoundFont& sound_font, int program, int bank, int channel);

    void SetVolume(int channel, float factor);

    // Any thread: a message that is heard at once. Its status comes without a channel. Notes, controllers,
    // pitch bend and channel pressure are understood.
    void Play(uint8_t status, int channel, uint8_t data1, uint8_t data2);

    // Any thread: one for a sample of the clock that Render is told. False when there is no room.
    bool Schedule(const rt_event& event) { return events_.ScheduleMidi(event); }

    // The audio thread: adds the sound from that sample on. Messages that come too late are heard at its
    // beginning.
    void Render(int64_t position, std::span<float> left, std::span<float> right);

private:
    friend struct LoadedSoundFont;
    struct Synthesizer;

    std::shared_ptr<LoadedSoundFont> FindOrLoad(const PString& path);
    void AddSound(std::span<float> left, std::span<float> right);

    std::unique_ptr<Synthesizer> synthesizer_;

    std::mutex sound_fonts_mutex_;
    std::vector<std::weak_ptr<LoadedSoundFont>> sound_fonts_;

    std::array<std::atomic<float>, channel_count> volumes_;
    RTSequencer events_;
};

// A SoundFont that is loaded, and the player with it, until nobody has it any more.
struct LoadedSoundFont {
    ~LoadedSoundFont();

    ProcessWide<SoundFontPlayer>::User player_user;
    PString path;
    int id;

    SoundFontPlayer& Player() const { return ProcessWide<SoundFontPlayer>::Instance(); }
};
