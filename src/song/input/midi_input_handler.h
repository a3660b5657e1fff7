#pragma once

#include "framework/callback_list.h"
#include "framework/threads/event.h"
#include "framework/threads/ring_queue.h"
#include "framework/threads/thread.h"
#include "song/instruments/instrument.h"

#include <bitset>
#include <mutex>
#include <optional>

// Takes the MIDI that comes in from the host and passes it on, on a thread of its own: to those who listen,
// and to an instrument that plays along. The process has one: see ProcessWide.
class RTMidiEventHandler {
public:
    struct Event {
        uint8_t status = 0; // with its channel
        uint8_t data1 = 0;
        uint8_t data2 = 0;
        int64_t time_us = 0; // on the steady clock
        int held_count = 0; // note-ons less note-offs, up to this one
        std::bitset<128> held_notes = {}; // on any channel
        bool is_used = false; // a listener sets it to keep the message from the instrument
    };

    RTMidiEventHandler();
    ~RTMidiEventHandler();

    // Any audio thread. The status is the lowest byte, the two data bytes follow.
    void HandleShortMessage(uint32_t message);

    // Listeners are called in the order in which they came. When one is removed, its last call is over.

    void AddListener(const void* owner, std::function<void(Event& event)> listener);
    void RemoveListener(const void* owner);

    // The instrument that plays incoming notes, on its own channel; null = none. Notes that still sound on
    // the previous one end.
    void SetInstrument(const Instrument* instrument);

    struct TransportCommand {
        enum class Kind { start = 0, go_on = 1, stop = 2, move_to = 3 };

        Kind kind = Kind::start;
        int sixteenths = 0; // where to move to, from the start of the song

        bool operator==(const TransportCommand&) const = default;
    };

    // Called at once, on the audio thread, for MIDI messages that start, continue, stop or move the
    // transport.
    std::atomic<void (*)(TransportCommand command)> transport_hook = nullptr;

private:
    bool HandleTransport(const Event& event);
    void Run();
    void Play(const Event& event);
    void Send(uint8_t status, uint8_t data1, uint8_t data2);
    void EndNotes(std::bitset<128> notes, uint8_t velocity);

    std::mutex input_mutex_; // between audio threads, for a few instructions
    std::bitset<128> held_notes_;
    int held_count_ = 0;
    RingQueue<Event, 4096> queue_; // a host may send thousands at once
    PEvent posted_;

    std::recursive_mutex listeners_mutex_; // held while they are called
    CallbackList<Event&> listeners_;

    std::mutex instrument_mutex_;
    std::optional<Instrument> instrument_;
    std::bitset<128> sounding_notes_; // on it

    std::atomic<bool> is_ending_ = false;
    PThread thread_;
};
