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

    // On its channel; null = none. What the one before plays ends.
    void SetInstrument(const Instrument* instrument);

    // Hears at once, on the audio thread, what the host says about its transport: 0 start, 1 go on, 2 stop,
    // or 3 and 16 times a position in sixteenth notes.
    std::atomic<void (*)(int command)> transport_hook = nullptr;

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
