#include "song/instruments/soundfont_player.h"

#include "music/midi.h"

#include <algorithm>
#include <fluidsynth.h>

struct SoundFontPlayer::Synthesizer {
    static constexpr int block_size = 64; // frames that it works out together

    struct SettingsDeleter {
        void operator()(fluid_settings_t* settings) const { delete_fluid_settings(settings); }
    };
    struct EngineDeleter {
        void operator()(fluid_synth_t* engine) const { delete_fluid_synth(engine); }
    };

    std::unique_ptr<fluid_settings_t, SettingsDeleter> settings{new_fluid_settings()};
    std::unique_ptr<fluid_synth_t, EngineDeleter> engine;

    // Left and right for each channel
    float sound[2 * channel_count][block_size];

    Synthesizer()
    {
        struct Setting {
            const char* name;
            int value;
        };
        constexpr Setting values[] = {
            {"synth.polyphony", 256}, {"synth.midi-channels", channel_count},
            {"synth.audio-channels", channel_count}, {"synth.audio-groups", channel_count},
            {"synth.reverb.active", 0}, {"synth.chorus.active", 0},
            {"synth.dynamic-sample-loading", 1}, // only of the programs that are selected
        };
        for (const Setting& setting : values)
            fluid_settings_setint(settings.get(), setting.name, setting.value);
        engine.reset(new_fluid_synth(settings.get()));
    }
};

SoundFontPlayer::SoundFontPlayer() : synthesizer_(std::make_unique<Synthesizer>())
{
    for (std::atomic<float>& volume : volumes_)
        volume = 1;
}

SoundFontPlayer::~SoundFontPlayer() = default;

std::shared_ptr<LoadedSoundFont> SoundFontPlayer::Load(const PString& path)
{
    ProcessWide<SoundFontPlayer>::User user;
    return ProcessWide<SoundFontPlayer>::Instance().FindOrLoad(path);
}

std::shared_ptr<LoadedSoundFont> SoundFontPlayer::FindOrLoad(const PString& path)
{
    std::lock_guard guard(sound_fonts_mutex_);
    std::erase_if(sound_fonts_, [](const auto& known) { return known.expired(); });
    for (const auto& known : sound_fonts_) {
        std::shared_ptr<LoadedSoundFont> loaded = known.lock();
        if (loaded && loaded->path == path)
            return loaded;
    }
    if (!fluid_is_soundfont(path.CStr())) // what tries to load it anyway complains a lot
        return nullptr;
    int id = fluid_synth_sfload(synthesizer_->engine.get(), path.CStr(), false);
    if (id == FLUID_FAILED)
        return nullptr;
    std::shared_ptr<LoadedSoundFont> loaded(new LoadedSoundFont{{}, path, id});
    sound_fonts_.push_back(loaded);
    return loaded;
}

LoadedSoundFont::~LoadedSoundFont()
{
    fluid_synth_sfunload(Player().synthesizer_->engine.get(), id, false);
}

void SoundFontPlayer::ProgramSelect(const LoadedSoundFont& sound_font, int program, int bank, int channel)
{
    fluid_synth_program_select(synthesizer_->engine.get(), channel, sound_font.id, bank, program);
}

void SoundFontPlayer::SetVolume(int channel, float factor)
{
    if (channel >= 0 && channel < channel_count)
        volumes_[channel] = factor;
}

void SoundFontPlayer::Play(uint8_t status, int channel, uint8_t data1, uint8_t data2)
{
    fluid_synth_t* engine = synthesizer_->engine.get();
    switch (status) {
    case midi::note_off:
        fluid_synth_noteoff(engine, channel, data1);
        break;
    case midi::note_on:
        fluid_synth_noteon(engine, channel, data1, data2);
        break;
    case midi::control_change:
        fluid_synth_cc(engine, channel, data1, data2);
        break;
    case midi::channel_pressure:
        fluid_synth_channel_pressure(engine, channel, data1);
        break;
    case midi::pitch_bend:
        fluid_synth_pitch_bend(engine, channel, data2 * 128 + data1);
        break;
    }
}

void SoundFontPlayer::Render(int64_t position, std::span<float> left, std::span<float> right)
{
    auto frames = static_cast<int64_t>(left.size());
    int64_t done = 0;
    rt_event event;
    while (events_.CollectDue(position + frames, event)) {
        int64_t offset = std::max(event.time - position, done);
        AddSound(left.subspan(done, offset - done), right.subspan(done, offset - done));
        done = offset;
        Play(event.status, event.channel, event.data1, event.data2);
    }
    AddSound(left.subspan(done), right.subspan(done));
}

void SoundFontPlayer::AddSound(std::span<float> left, std::span<float> right)
{
    auto& sound = synthesizer_->sound;
    float* outputs[2 * channel_count];
    std::ranges::transform(sound, outputs, [](float* output) { return output; });
    while (!left.empty()) {
        size_t frames = std::min<size_t>(left.size(), Synthesizer::block_size);
        std::memset(sound, 0, sizeof(sound));
        fluid_synth_process(synthesizer_->engine.get(), static_cast<int>(frames), 0, nullptr,
            static_cast<int>(std::size(outputs)), outputs);
        for (int channel = 0; channel < channel_count; channel++) {
            float volume = volumes_[channel];
            for (size_t i = 0; i < frames; i++) {
                left[i] += sound[2 * channel][i] * volume;
                right[i] += sound[2 * channel + 1][i] * volume;
            }
        }
        left = left.subspan(frames);
        right = right.subspan(frames);
    }
}
