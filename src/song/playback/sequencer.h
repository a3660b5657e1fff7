#pragma once

#include "framework/fixed_array.h"

#include <atomic>
#include <bitset>
#include <cstdint>
#include <memory>
#include <mutex>

class TimerThread;

// A short MIDI message that waits for its time
struct rt_event {
    int64_t time = 0; // a sample of the transport's clock
    uint8_t status = 0; // without a channel
    uint8_t channel = 0; // its high four bits are sent as the port
    uint8_t data1 = 0;
    uint8_t data2 = 0;
    int port = -1; // the instrument's: notes on different ones are told apart
};

// Keeps note previews and note-offs until they are due; the audio thread collects them with each block. Any
// thread may schedule, the audio thread too: nobody waits and nothing allocates. There is room for 1,024
// events. When it is full new ones are refused; the last 128 places are for note-offs.
class RTSequencer {
public:
    static constexpr int capacity = 1024;
    static constexpr int kept_for_note_offs = 128;

    RTSequencer();
    ~RTSequencer();

    // Scheduling. False when there is no room.

    bool ScheduleMidi(const rt_event& event);

    // Takes back what waits on the channel behind that time, and then ends every note that sounds there.
    bool NotesOff(int64_t time, uint8_t channel, int port);

    // The audio thread: takes out the next event that is due before the limit. False when there is none.
    bool CollectDue(int64_t limit, rt_event& event);

    // Drops all that waits, note-offs and callbacks too. On the audio thread, or while no block is rendered.
    void Reset();

    // Before there is a transport the sequencer keeps time by itself and calls back, on a thread that starts
    // with the first call. Times are microseconds since then. Without a callback, all that waits is dropped
    // at that time. False when there is a transport, or no thread to be had.
    using Callback = void (*)(void* target);
    bool ScheduleAt(int64_t time, Callback callback, void* target);

    // Ends the sequencer's own timekeeping: from now on the transport's clock counts. Call it once, before
    // the first block.
    void FollowTransport();

private:
    using Place = int16_t;
    static constexpr Place no_place = -1;

    struct Slot {
        rt_event event;
        Place next = no_place;
    };

    struct SoundingChannel {
        int port = 0;
        uint8_t channel = 0;
        std::bitset<128> notes;
    };

    Place ClaimSlot(int slot_count);
    void FreeSlot(Place place);

    void TakePosted();
    void Insert(Place place);
    void RemoveBehind(const rt_event& notes_off);
    bool EndNextNote(const rt_event& notes_off, rt_event& event);
    void RememberNote(const rt_event& event);
    SoundingChannel* FindSounding(const rt_event& event);

    // Whoever schedules claims a slot, fills it and posts it.
    Slot slots_[capacity];
    std::atomic<uint64_t> used_slots_[capacity / 64] = {};
    std::atomic<Place> posted_ = no_place; // the newest; the others hang behind it

    // The audio thread's
    FixedArray<Place, capacity> queue_; // by time
    FixedArray<SoundingChannel, 4 * 16> sounding_; // notes collected since the last NotesOff, of four ports

    std::mutex timer_mutex_; // guards these
    bool follows_transport_ = false;
    int64_t timer_start_us_ = 0;
    std::atomic<int> drop_count_ = 0;
    std::unique_ptr<TimerThread> timer_; // goes first: its calls use the rest
};
