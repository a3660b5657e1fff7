#pragma once

#include "phrase/controllers/phrase_controller.h"
#include "phrase/instance/phrase_instance.h"

#include <memory>
#include <span>

// Bits of a variation's flags beside those that phrases know. They sort the variations for whoever offers
// them.
constexpr uint32_t variation_of_every_track = 0x4;
constexpr uint32_t variation_of_audio = 0x10;
constexpr uint32_t variation_keeps_rhythm = 0x400000; // and the pitches

// What a variation of a whole track works on: the phrases that the track has just rendered, in a part of the
// song.
struct VariationRange {
    std::span<const std::shared_ptr<PhraseInstance>> instances; // all of the track, in order of position
    int start = 0; // in ticks of the song
    int end = 0;

    // Whether the variation is to change this phrase: it reaches into the range, if only with notes played
    // early, and has not been varied since it was rendered.
    bool Holds(PhraseInstance& instance) const
    {
        int length = instance.rendered_end > 0 ? instance.rendered_end : instance.GetRootLength();
        return instance.needs_track_variations
            && instance.position + std::min(instance.rendered_start, 0) < end
            && instance.position + length >= start;
    }
};

// For `process_range` of variations that change every phrase by itself: does what `process` does with one.
template <PhraseController::Process process>
void process_each_phrase(
    PhraseController& controller, VariationRange& range, const controller_parameters& context)
{
    for (const std::shared_ptr<PhraseInstance>& instance : range.instances) {
        if (range.Holds(*instance))
            process(controller, *instance, context);
    }
}
