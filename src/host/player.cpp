#include "host/player.h"

#include "host/plugin_host.h"

#include <algorithm>

Player::Player(PluginHost& host, int sample_rate, int block_size, std::span<const SoundDevice> devices)
    : host_(host), block_size_(block_size), synthesizer_(sample_rate),
      output_([this](auto left, auto right) { PlayPeriod(left, right); }, sample_rate, block_size, devices)
{
}

const char* Player::Problem() const
{
    if (!output_.HasDevice())
        return "No sound device";
    return synthesizer_.HasSounds() ? nullptr : "No SoundFont";
}

void Player::PlayPeriod(std::span<float> left, std::span<float> right)
{
    while (!left.empty()) {
        size_t frames = std::min(left.size(), block_size_);
        PlayBlock(left.first(frames), right.first(frames));
        left = left.subspan(frames);
        right = right.subspan(frames);
    }
}

void Player::PlayBlock(std::span<float> left, std::span<float> right)
{
    host_.RunBlock(static_cast<int>(left.size()));
    synthesizer_.Render(host_.MidiOut(), left, right);
    int outputs = host_.Record().output_count;
    for (int channel = 0; channel < 2 && outputs > 0; channel++) {
        std::span<float> sum = channel == 0 ? left : right;
        const float* own = host_.Output(std::min(channel, outputs - 1));
        std::transform(sum.begin(), sum.end(), own, sum.begin(), std::plus());
    }
}
