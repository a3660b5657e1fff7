#pragma once

#include "framework/fourcc.h"
#include "framework/threads/thread.h"

#include <condition_variable>
#include <memory>
#include <mutex>
#include <vector>

// Delayed and repeated calls on a thread of their own. Any thread, a callback included, may add and change
// timers; none of that waits for a call.
class TimerThread {
public:
    // Names a timer, also when it is gone already. Never used twice; 0 = no timer.
    using TimerId = uint64_t;

    // Gets the number of earlier calls. False removes the timer.
    using Callback = std::function<bool(int call_count)>;

    // For the repeat limit: a positive one is the highest number of calls.
    static constexpr int repeat_forever = 0;
    static constexpr int once_until_rearmed = -1;

    TimerThread();

    // Waits for a call that goes on: hold no lock that a callback wants.
    ~TimerThread();

    bool IsRunning() const { return thread_.Status() == 0; } // false when the system refused the thread

    // The key names a group of timers. Without a period there is one call only, whatever the limit.
    TimerId AddTimer(uint32_t key, int64_t delay_us, int64_t period_us, int repeat_limit, Callback callback);

    // No call begins from now on, but one that began before may still go on.
    // A callback that touches what its owner deletes holds a weak pointer to it, or only posts.
    void RemoveTimer(TimerId timer);

    // The timers of the group wait for the new period from their next call on.
    void SetTimerPeriod(uint32_t key, int64_t period_us);

    // The timers with the key 'help' start to wait anew, for their period or without one for their delay.
    void PostHelpTick();

private:
    static constexpr int64_t never = INT64_MAX;

    struct Timer {
        TimerId id;
        uint32_t key;
        int64_t delay_us;
        int64_t period_us;
        int repeat_limit;
        Callback callback;
        int64_t due_us = never;
        int call_count = 0;
    };
    using TimerPointer = std::shared_ptr<Timer>;

    void Run();
    void Call(std::unique_lock<std::mutex>& lock, TimerPointer timer, int64_t now_us);
    TimerPointer TakeOut(TimerId timer);

    std::mutex mutex_; // guards all below but the thread
    std::condition_variable changed_;
    std::vector<TimerPointer> timers_;
    TimerId last_id_ = 0;
    bool is_ending_ = false;
    PThread thread_;
};
