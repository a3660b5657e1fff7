// A song's tracks: their list, and the order in which they are rendered.

#include "song/song.h"
#include "song/track.h"

#include <algorithm>

void release_from_parent(PhraseInstance& instance)
{
    instance.def = instance.parent->def;
    instance.parent = nullptr;
    instance.parent_id = 0;
}

Track* Song::FindTrackByIndex(int index) const
{
    return tracks_.FindIf([=](const Track* track) { return track->index == index; });
}

Track* Song::AddTrack(std::unique_ptr<Track> track)
{
    SongEdit edit(*this);
    if (track->index < 0 && track->index != Track::never_muted_by_solo)
        track->index = next_track_index_;
    next_track_index_ = std::max(next_track_index_, track->index + 1);
    track->song = this;
    return tracks_.Add(std::move(track));
}

std::unique_ptr<Track> Song::RemoveTrackByIndex(int index)
{
    SongEdit edit(*this);
    std::unique_ptr<Track> removed = tracks_.Detach(tracks_.IndexOf(FindTrackByIndex(index)));
    if (!removed)
        return nullptr;
    for (const auto& instance : removed->Instances()) {
        UnlinkInstances(instance.get(), removed.get());
        if (instance->parent && instance->parent->track != removed.get())
            release_from_parent(*instance);
    }
    for (Track* track : tracks_) {
        if (track->ghost_source == removed.get())
            track->ghost_source = nullptr; // keeps the phrases that it shows
    }
    removed->song = nullptr;
    return removed;
}

void Song::UnlinkInstances(const PhraseInstance* parent, const Track* except)
{
    for (Track* track : tracks_) {
        if (track == except)
            continue;
        for (const auto& instance : track->Instances()) {
            if (instance->parent == parent)
                release_from_parent(*instance);
        }
    }
}

int Song::FindFreeChannel(int instrument_kind, const Track* except) const
{
    static constexpr int last_channel = 15;

    if (instrument_kind != Instrument::midi && instrument_kind != Instrument::sound_font)
        return last_channel;
    std::bitset<last_channel + 1> used;
    for (const Track* track : tracks_) {
        int channel = track->instrument.channel;
        if (track != except && track->instrument.kind == instrument_kind && channel >= 0
            && channel <= last_channel)
            used.set(channel);
    }
    int channel = 0;
    while (channel < last_channel && used[channel])
        channel++;
    return channel;
}

void Song::ResetGhostTracks(const Track* source)
{
    for (Track* track : tracks_) {
        if (track->ghost_source != source || track->needs_resort_)
            continue;
        track->SetNeedsResort(true);
        ResetGhostTracks(track);
    }
}

// Rendering. An instance may take its notes from one on another track, and a ghost track all of them. So
// tracks are rendered in several passes: what isn't ready yet makes others wait.

bool Song::PrepareTracks()
{
    std::lock_guard guard(mutex_);
    ApplyPendingChanges();
    bool was_dirty = false;
    for (Track* track : tracks_) {
        track->is_rendered_ = false;
        track->waiting_instances_.MakeEmpty();
        was_dirty |= track->is_dirty_;
    }
    if (was_dirty)
        std::ranges::fill(rendered_ranges_, RenderedRange());

    for (Track* track : tracks_) {
        if (!track->ghost_source)
            RenderTrack(*track);
    }
    while (RenderWaitingInstances()) { }
    while (RenderGhostTracks()) { }
    RenderWaitingInstances(); // of parents on ghost tracks
    return was_dirty;
}

void Song::RenderTrack(Track& track)
{
    track.RenderInvalidated();
    track.is_rendered_ = true;
}

// False when it made no difference, and when none waits.
bool Song::RenderWaitingInstances()
{
    int count_before = 0;
    int count_after = 0;
    for (Track* track : tracks_) {
        if (track->ghost_source || track->waiting_instances_.IsEmpty())
            continue;
        TList<PhraseInstance*> waiting;
        waiting.Swap(track->waiting_instances_);
        for (PhraseInstance* instance : waiting)
            track->Invalidate(instance->position, instance->position + instance->GetRootLength());
        track->RenderInvalidated();
        count_before += waiting.Count();
        count_after += track->waiting_instances_.Count();
    }
    return count_after < count_before;
}

// False when none could be rendered: none is left, or their sources are ghosts of each other.
bool Song::RenderGhostTracks()
{
    bool made_progress = false;
    for (Track* track : tracks_) {
        if (!track->ghost_source || track->is_rendered_ || !track->ghost_source->is_rendered_)
            continue;
        if (track->is_dirty_)
            track->SyncGhostInstances();
        RenderTrack(*track);
        made_progress = true;
    }
    return made_progress;
}

void Song::RenderAllTracks()
{
    std::lock_guard guard(mutex_);
    for (Track* track : tracks_) {
        track->ClearInstanceMarks();
        track->Render();
    }
}

int Song::RenderRange(int from, int to, int kinds)
{
    std::lock_guard guard(mutex_);
    PrepareTracks();
    auto holds_range = [=](const RenderedRange& range) { return range.from == from && range.to == to; };
    if (holds_range(rendered_ranges_[event_list_index_]))
        return 1;
    event_list_index_ = 1 - event_list_index_;
    RenderedRange& range = rendered_ranges_[event_list_index_];
    if (holds_range(range))
        return 1;

    range = {from, to};
    int count = 0;
    for (Track* track : tracks_) {
        if (kinds != 0 && !(kinds & 1 << track->instrument.kind))
            continue;
        MidiEventList& list = track->event_lists_[event_list_index_];
        track->RenderRange(from, to, list);
        count += static_cast<int>(list.Events().size());
    }
    return count;
}
