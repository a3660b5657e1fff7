#pragma once

#include "phrase/services.h"

#include <cstdint>
#include <utility>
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

    const std::vector<Event>& Events() const { return events_; }
    void Clear() { events_.clear(); } // keeps the storage
    std::vector<Event> TakeEvents() { return std::exchange(events_, {}); }

    // Behind the events of the same tick. But a note-off goes before them, unless the list ends with that
    // tick.
    void AddEvent(int tick, int length, uint8_t status, uint8_t value, uint8_t key) override;

    void RemoveControllerEvents(int8_t kind, int from, int to) override;

private:
    std::vector<Event> events_;
};
