#pragma once

#include "song/instrument.h"
#include "song/midi_event_list.h"
#include "song/tempo_map.h"

#include <algorithm>
#include <memory>
#include <vector>

// The events of a whole track. They never change: the track and everybody who plays it share them.
class TrackEvents {
public:
    using Event = MidiEventList::Event;

    explicit TrackEvents(std::vector<Event> events);

    const std::vector<Event>& Events() const { return events_; } // in order of time

    // The first event at the tick or later
    std::vector<Event>::const_iterator From(int tick) const;

    // Calls back with what every controller, and the program, was set to last before the tick: for somebody
    // who begins to play there. Costs little, whatever the tick.
    template <typename Visit> void ForEachValueBefore(int tick, Visit visit) const
    {
        for (auto group = controllers_.begin(); group != controllers_.end();) {
            auto next = std::upper_bound(group, controllers_.end(), *group, IsOtherController);
            auto later = std::lower_bound(group, next, tick, IsEarlier);
            if (later != group)
                visit(*(later - 1));
            group = next;
        }
    }

private:
    static bool IsEarlier(const Event& event, int tick) { return event.tick < tick; }
    static bool IsOtherController(const Event& a, const Event& b)
    {
        return ControllerId(a) < ControllerId(b);
    }
    static int ControllerId(const Event& event);

    std::vector<Event> events_;
    std::vector<Event> controllers_; // all but the notes once more, by controller, then by time
};

// What sounds of a song: all that the audio thread knows about it. Whoever plays it has one of his own, whose
// tempo map may follow the host's tempo and sample rate at once.
struct PublishedSong {
    struct Track {
        Instrument::Kind kind = Instrument::midi;
        int channel = 0;
        int port = -1;
        std::shared_ptr<const TrackEvents> events;
    };

    std::vector<Track> tracks; // without the muted ones and those that don't send MIDI
    TempoMap tempo_map;
    int length = 0; // in ticks
};
