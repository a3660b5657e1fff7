#pragma once

#include "framework/array.h"
#include "song/instrument.h"
#include "song/midi_event_list.h"
#include "song/tempo_map.h"

#include <memory>
#include <vector>

// The events of a whole track. They never change: tracks and everything that plays them share them.
struct TrackEvents {
    using Event = MidiEventList::Event;

    // Puts the events of a list in both orders.
    explicit TrackEvents(const TArray<Event>& list);

    TArray<Event> events; // by tick

    // Everything but the notes once more, by status, then key, then tick: so halving finds the value that
    // each controller has at any moment.
    TArray<Event> controllers;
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
