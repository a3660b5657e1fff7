#pragma once

#include "phrase/services.h"

#include <climits>
#include <cstdint>
#include <map>
#include <vector>

// The MIDI messages of a track in order of time. The channel is the track's and joins when they are sent.
// Who fills or reads a list holds the song's lock.
class MidiEventList : public MidiEventSink {
public:
    struct Event {
        int tick = 0;
        int length = 0; // of the note that a note-on starts, else 0
        uint8_t status = 0; // without a channel: 0x90
        uint8_t key = 0; // the first data byte: note, controller, program, low bits of a pitch bend
        uint8_t value = 0; // the second one: velocity, controller value, high bits

        bool operator==(const Event&) const = default;
    };

    // In order of time. Those of one tick are in the order in which they were added, but note-offs go first;
    // only one that was added when nothing was later stays where it is.
    std::vector<Event> Events() const;
    int Count() const { return static_cast<int>(notes_.size() + controllers_.size()); }
    void Clear();

    // Events may be added in any order, at little cost.
    void AddEvent(int tick, int length, uint8_t status, uint8_t value, uint8_t key) override;

    void RemoveControllerEvents(int8_t kind, int from, int to) override;

private:
    struct Added {
        Event event;
        int order; // among those of its tick
    };

    std::vector<Added> notes_; // as they came
    std::multimap<std::pair<int, int>, Added> controllers_; // all others, by the kind of their curve and tick
    int last_tick_ = INT_MIN;
    int next_order_ = 1;
};

// The last note of a phrase may still sound when the next one begins with the same. So a note ends where its
// key is played again, and of those that begin together only the first is played.
std::vector<MidiEventList::Event> separate_notes(const std::vector<MidiEventList::Event>& events);
