#include "framework/threads/timer_thread.h"

#include "platform/clock.h"

#include <algorithm>
#include <chrono>

TimerThread::TimerThread()
    : thread_(
        "HelpTimer", [this] { Run(); }, 7)
{
    thread_.Resume();
}

TimerThread::~TimerThread()
{
    {
        std::lock_guard guard(mutex_);
        is_ending_ = true;
        changed_.notify_one();
    }
    thread_.Join();
}

TimerThread::TimerId TimerThread::AddTimer(
    uint32_t key, int64_t delay_us, int64_t period_us, int repeat_limit, Callback callback)
{
    std::lock_guard guard(mutex_);
    timers_.push_back(std::make_shared<Timer>(Timer{.id = ++last_id_,
        .key = key,
        .delay_us = delay_us,
        .period_us = period_us,
        .repeat_limit = repeat_limit,
        .callback = std::move(callback),
        .due_us = platform::steady_us() + delay_us}));
    changed_.notify_one();
    return last_id_;
}

void TimerThread::RemoveTimer(TimerId timer)
{
    // The callback goes away without the lock, since it may own something that removes timers.
    TimerPointer removed;
    std::lock_guard guard(mutex_);
    removed = TakeOut(timer);
}

void TimerThread::SetTimerPeriod(uint32_t key, int64_t period_us)
{
    std::lock_guard guard(mutex_);
    for (const TimerPointer& timer : timers_) {
        if (timer->key == key)
            timer->period_us = period_us;
    }
}

void TimerThread::PostHelpTick()
{
    std::lock_guard guard(mutex_);
    for (const TimerPointer& timer : timers_) {
        if (timer->key == fourcc("help"))
            timer->due_us =
                platform::steady_us() + (timer->period_us != 0 ? timer->period_us : timer->delay_us);
    }
    changed_.notify_one();
}

void TimerThread::Run()
{
    std::unique_lock lock(mutex_);
    while (!is_ending_) {
        auto next = std::ranges::min_element(timers_, {}, &Timer::due_us);
        int64_t now_us = platform::steady_us();
        if (next == timers_.end() || (*next)->due_us == never)
            changed_.wait(lock);
        else if ((*next)->due_us > now_us)
            changed_.wait_for(lock, std::chrono::microseconds((*next)->due_us - now_us));
        else
            Call(lock, *next, now_us);
    }
}

// Without the lock during the call. The timer may be removed or wait anew meanwhile.
void TimerThread::Call(std::unique_lock<std::mutex>& lock, TimerPointer timer, int64_t now_us)
{
    timer->due_us = never;
    lock.unlock();
    bool goes_on = false;
    run_guarded("HelpTimer", [&] { goes_on = timer->callback(timer->call_count++); });
    lock.lock();

    bool is_last = timer->repeat_limit > 0 && timer->call_count >= timer->repeat_limit;
    if (!goes_on || timer->period_us == 0 || is_last)
        TakeOut(timer->id);
    else if (timer->repeat_limit != once_until_rearmed && timer->due_us == never)
        timer->due_us = now_us + timer->period_us;

    lock.unlock();
    timer.reset();
    lock.lock();
}

TimerThread::TimerPointer TimerThread::TakeOut(TimerId timer)
{
    auto found = std::ranges::find(timers_, timer, &Timer::id);
    if (found == timers_.end())
        return nullptr;
    TimerPointer taken = std::move(*found);
    timers_.erase(found);
    return taken;
}
