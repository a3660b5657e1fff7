#include "song/track.h"

#include "song/song.h"

#include <cmath>

// Neighbours differ, and the colours come again only after many tracks.
static ui_hcl_color colour_of_track(int index)
{
    return {
        .hue = std::fmod((index - 1) * 50.0f + 230, 360.0f), .chroma = 0.2f, .lightness = 0.8f, .alpha = 1};
}

Track::Track(Song* in_song, int track_index, const Instrument* played)
    : index(track_index), song(in_song), colour(colour_of_track(track_index))
{
    voicing.source = PhraseInstance::chord_voicing;
    if (played) {
        instrument = *played;
    } else {
        instrument.name = "Host";
        instrument.channel = song ? song->FindFreeChannel(instrument.kind, this) : 0;
    }
    auto controller = std::make_unique<PhraseController>();
    const char* variation = instrument.kind == Instrument::audio ? "Audio Gain" : "Expression";
    if (transform_services->ResolvePreset(variation, *controller) == 0)
        controllers.Add(std::move(controller));
}

Track::~Track()
{
    for (const auto& instance : instances_) {
        instance->track = nullptr;
        instance->parent = nullptr;
    }
}

void Track::InvalidateAll()
{
    if (is_dirty_ && dirty_start_ <= 0 && dirty_end_ >= longest_song)
        return;
    Invalidate(0, longest_song);
    if (!song)
        return;
    for (Track* track : song->Tracks())
        track->InvalidateAll();
}

void Track::Invalidate(int from, int to)
{
    dirty_start_ = is_dirty_ ? std::min(dirty_start_, from) : from;
    dirty_end_ = is_dirty_ ? std::max(dirty_end_, to) : to;
    is_dirty_ = true;
}
