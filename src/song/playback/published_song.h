#pragma once

#include "song/playback/midi_output.h"
#include "song/tempo_map.h"
#include "song/tracks/midi_event_list.h"

#include <memory>
#include <vector>

struct LoadedSoundFont;

// The events of a whole track. They never change: the track and everybody who plays it share them. Look-ups
// are fast at any tick.
class TrackEvents {
public:
    using Event = MidiEventList::Event;

    explicit TrackEvents(std::vector<Event> events);

    const std::vector<Event>& Events() const { return events_; } // in order of time

    // The first event at the tick or later
    std::vector<Event>::const_iterator From(int tick) const { return events_.begin() + PlaceOf(tick); }

    // The last event before the tick that is about the same note or controller as the given one, or null.
    const Event* LastBefore(int tick, const Event& like) const;

    // Calls back with what every controller, and the program, was set to last before the tick: for somebody
    // who begins to play there.
    template <typename Visit> void ForEachValueBefore(int tick, Visit visit) const
    {
        for (int place = subject_starts_[first_controller]; place < subject_starts_[subject_count];) {
            const Event& event = events_[places_[place]];
            if (const Event* last = LastBefore(tick, event))
                visit(*last);
            place = subject_starts_[SubjectOf(event) + 1];
        }
    }

private:
    // What an event is about: one of 128 notes, or a controller.
    static constexpr int first_controller = 128;
    static constexpr int subject_count = 7 * 128;
    static int SubjectOf(const Event& event);

    int PlaceOf(int tick) const;

    std::vector<Event> events_;
    std::vector<int> places_; // of the events, by subject, then by time
    int subject_starts_[subject_count + 1] = {}; // in places_
};

// A snapshot of a song for the audio thread: the events of its audible tracks and its tempo map. Each
// renderer has its own, so that the tempo map can follow the host's tempo and sample rate at once.
struct PublishedSong {
    struct Track {
        MidiChannel channel = {};
        int port = -1; // the instrument's
        std::shared_ptr<const TrackEvents> events;
        std::shared_ptr<LoadedSoundFont> sound_font = nullptr; // which keeps its player

        bool operator==(const Track&) const = default;
    };

    // How many tracks hold that key over the tick, or up to it.
    int CountHeldNotes(int tick, const MidiChannel& channel, int key) const;

    // What the controller of that channel was set to last before the tick, or null.
    const TrackEvents::Event* ValueBefore(
        int tick, const MidiChannel& channel, const TrackEvents::Event& like) const;

    std::vector<Track> tracks; // without the muted ones and those that have no notes
    TempoMap tempo_map;
    int length = 0; // in ticks
};
