#pragma once

#include "framework/fixed_array.h"
#include "framework/thread.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <vector>

// A short MIDI message that waits for its time.
struct rt_event {
    using Callback = void (*)(const rt_event& event);

    int64_t due = -1; // a sample of the transport's clock, or microseconds while the sequencer runs by itself
    Callback callback = nullptr; // only called by the sequencer's own thread; null empties the queue then
    const void* target = nullptr; // who sent it
    int port = 0;
    uint8_t status = 0; // without a channel
    uint8_t channel = 0; // the high four bits are sent as the port
    uint8_t data1 = 0;
    uint8_t data2 = 0;
};

// Keeps note previews and note-offs until they are due; the audio thread collects them with each block. Any
// thread may schedule, the audio thread too: there is room for 1,024 events, nothing allocates, and the lock
// is held for a few instructions. When it is full new events are refused; the last 128 places are for
// note-offs.
//
// Before there is a transport a thread of its own delivers what is due. It starts with the first event.
class RTSequencer {
public:
    static constexpr int capacity = 1024;

    RTSequencer();
    ~RTSequencer();

    // From now on times are samples of the transport, and only CollectDue takes events out.
    void FollowTransport();

    // The audio thread, after each block: where the next one starts.
    void SetClock(int64_t position, int sample_rate);

    void Reset(); // forgets everything that waits

    // The time is a sample of the clock. False when the event was refused.
    bool ScheduleMidi(int64_t time, const void* target, uint8_t status, uint8_t channel, uint8_t data1,
        uint8_t data2, int port);

    // The time is in microseconds from the start of the sequencer's own clock.
    bool ScheduleAt(int64_t time, const rt_event& event);

    // Takes back what waits on the channel behind that time, and ends every note that sounds there.
    void NotesOff(int64_t time, const void* target, uint8_t channel, int port);

    // Moves what is due before the limit to the list, in order. The list keeps its storage between two calls.
    using DueEvents = FixedArray<rt_event, capacity>;
    void CollectDue(int64_t limit, DueEvents& due);
};
