#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

// The lock under which a window's elements run, and the clock by which its threads sleep.
//
// It is served first come, first served, and its holder may take it again. The user-interface thread never
// waits for it: whoever has work for that thread claims a place in the line for it, and it is called when
// that place is the first. So a frame comes between two handlers however busy they are, and nobody starves.
class ViewLock {
public:
    static constexpr int64_t never = INT64_MAX;

    // A thread of the window, which either holds the lock or sleeps.
    class Sleeper {
        friend class ViewLock;
        enum class State { awake, asleep, in_line };

        State state_ = State::awake;
        bool is_woken_ = false; // while it was awake: its next sleep only lets the others go first
        int64_t due_us_ = never;
        std::condition_variable turn_;
    };

    void Lock();
    void Unlock();
    bool IsHeldByCaller() const { return holder_ == std::this_thread::get_id(); }

    // The window's own threads

    // A thread is put in line before it starts, and then takes the lock by Enter().
    void Enlist(Sleeper& sleeper);
    void Enter(Sleeper& sleeper);

    // Gives the lock up wholly until Wake() or that time, and returns with it.
    void Sleep(Sleeper& sleeper, int64_t due_us = never);
    void Wake(Sleeper& sleeper);

    // The user-interface thread

    // `request` only posts. Without one, claims are forgotten; the old one is not called any more.
    void SetFrameRequest(std::function<void()> request);
    void ClaimFrame();
    bool TryLockForFrame(); // true when a frame was claimed and it is its turn

    // The clock

    int64_t Now() const;
    void StartClock();
    void StopClock();

    // From now on time passes by StepClock() alone.
    void ScriptClock();

    // Goes to the next time at which a thread wakes, but no further than the limit. False when it is there.
    bool StepClock(int64_t limit_us);

    // For a caller that makes the frames itself, and so must never stand in line behind one. Waits until
    // nobody can go on but a frame, and takes the lock. False, and no lock: it is a frame's turn.
    bool LockWhenQuiet();

private:
    using Guard = std::unique_lock<std::mutex>;

    int64_t NowLocked() const;
    void JoinLine(Sleeper& sleeper);
    void AwaitTurn(Guard& guard, Sleeper& sleeper);
    void Take(int depth);
    void CallNext();
    bool IsNext(const Sleeper& sleeper) const;

    mutable std::mutex mutex_; // guards all below; only the frame request is called under it
    std::atomic<std::thread::id> holder_{};
    int depth_ = 0;
    std::deque<Sleeper*> line_;
    std::vector<Sleeper*> asleep_;
    std::condition_variable quiet_;

    Sleeper frame_; // stands in line for the user-interface thread
    std::function<void()> request_frame_;

    int64_t clock_us_ = 1'000'000; // when it was last started or stopped; to users 0 means long ago
    int64_t started_at_us_ = 0; // on the system's steady clock
    bool is_clock_running_ = false;
    bool is_clock_scripted_ = false;
};
