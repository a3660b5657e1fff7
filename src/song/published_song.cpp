#include "song/published_song.h"

static bool is_note(const TrackEvents::Event& event)
{
    return event.status == 0x80 || event.status == 0x90;
}

TrackEvents::TrackEvents(std::vector<Event> events) : events_(std::move(events))
{
    std::ranges::remove_copy_if(events_, std::back_inserter(controllers_), is_note);
    std::ranges::stable_sort(controllers_, IsOtherController);
}

std::vector<TrackEvents::Event>::const_iterator TrackEvents::From(int tick) const
{
    return std::ranges::lower_bound(events_, tick, {}, &Event::tick);
}

// Control changes and the pressure of single notes tell by their first data byte what they are about.
int TrackEvents::ControllerId(const Event& event)
{
    bool has_number = event.status == 0xA0 || event.status == 0xB0;
    return event.status << 8 | (has_number ? event.key : 0);
}
