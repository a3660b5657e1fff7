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

    bool IsRunning() const; // false when the system refused the thread, or the idle callback ended it

    // The key names a group of timers. Without a period there is one call only, whatever the limit.
    TimerId AddTimer(uint32_t key, int64_t delay_us, int64_t period_us, int repeat_limit, Callback callback);

    // The same, but gives 0 and adds nothing while there is a timer with that key.
    TimerId AddUniqueTimer(
        uint32_t key, int64_t delay_us, int64_t period_us, int repeat_limit, Callback callback);

    // No call begins from now on, but one that began before may still go on.
    // A callback that touches what its owner deletes holds a weak pointer to it, or only posts.
    void RemoveTimer(TimerId timer);
    void RemoveTimersWithKey(uint32_t key);

    // The timer starts to wait anew, for its period or without one for its delay.
    void RearmTimer(TimerId timer);
    void RearmTimersWithKey(uint32_t key);
    void PostHelpTick() { RearmTimersWithKey(fourcc("help")); }

    // The timer stays, but isn't called until it is rearmed.
    void DisarmTimer(TimerId timer);
    void DisarmTimersWithKey(uint32_t key);

    // The new period counts from the next call or rearming on: for the timers with a key, or for one.
    void SetTimerPeriod(uint32_t key, int64_t period_us);
    void SetPeriodOfTimer(TimerId timer, int64_t period_us);

    // Called on the timers' thread when there is no timer: once, and again whenever the last one has gone.
    // True ends that thread for good; the object is still its owner's to delete.
    using IdleCallback = std::function<bool(TimerThread&)>;
    void SetIdleCallback(IdleCallback callback);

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
        bool is_disarmed = false;

        void Rearm();
        void Disarm();
    };
    using TimerPointer = std::shared_ptr<Timer>;

    TimerId Add(Timer timer);
    template <typename Field, typename Change>
    void ChangeTimers(Field Timer::*field, Field value, Change change);
    void Run();
    void CallIdle(std::unique_lock<std::mutex>& lock);
    void Call(std::unique_lock<std::mutex>& lock, TimerPointer timer, int64_t now_us);
    TimerPointer TakeOut(TimerId timer);

    mutable std::mutex mutex_; // guards all below but the thread
    std::condition_variable changed_;
    std::vector<TimerPointer> timers_;
    TimerId last_id_ = 0;
    IdleCallback on_idle_;
    bool is_idle_call_due_ = false;
    bool is_ending_ = false;
    PThread thread_;
};
