#include "transforms/variation.h"

#include "framework/arithmetic.h"

#include <algorithm>

VariationTrack no_variation_track;

bool VariationRange::Holds(PhraseInstance& instance) const
{
    int length = instance.rendered_end > 0 ? instance.rendered_end : instance.GetRootLength();
    return instance.needs_track_variations && instance.position + std::min(instance.rendered_start, 0) < end
        && instance.position + length >= start;
}

std::vector<PhraseInstance*> VariationRange::Phrases() const
{
    std::vector<PhraseInstance*> phrases;
    for (const std::shared_ptr<PhraseInstance>& instance : instances) {
        if (Holds(*instance))
            phrases.push_back(instance.get());
    }
    return phrases;
}

int to_ticks(float ticks)
{
    return std::clamp(to_int(ticks), -longest_song, longest_song);
}

void set_computed_length(PhraseNoteEvent& event, int ticks)
{
    if (ticks >= 1)
        event.length = ticks;
}

int bar_start_at(const controller_parameters& context, int tick)
{
    if (!context.time_signature.IsValid())
        return context.signature_start;
    return tick - wrap(tick - context.signature_start, time_signature_ticks_per_bar(context.time_signature));
}

void write_velocity(PhraseNoteEvent& event, float velocity, VariationMode mode)
{
    velocity = velocity > 0 ? std::min(velocity, 127.0f) : 0;
    if (mode == VariationMode::track) {
        event.velocity = velocity / 127;
        return;
    }
    event.velocity = 1;
    event.level = static_cast<uint8_t>(velocity);
}
