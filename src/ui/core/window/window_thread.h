#pragma once

#include "framework/threads/thread.h"
#include "ui/core/window/view_lock.h"

// A thread of a window. It holds the window's lock except while it sleeps, and runs posted jobs one at a
// time, in their order, letting the others have their turn in between.
class WindowThread {
public:
    using Job = std::function<void()>;

    // `routine` runs in each of its turns, and gives the time at which it wants to run again.
    WindowThread(const char* name, ViewLock& lock, std::function<int64_t()> routine = {});

    // From any thread

    bool Start(); // false when the system refuses the thread
    void Stop(); // behind the job in hand; those that wait never run
    void Join() { thread_.Join(); }
    bool IsCurrent() const { return thread_.IsCurrent(); }

    void Post(Job job);
    void Wake() { lock_.Wake(sleeper_); }

    // On the thread itself, for a job that waits

    void Sleep(int64_t due_us) { lock_.Sleep(sleeper_, due_us); }
    bool RunNextJob(); // false when there is none

private:
    void Run();

    const char* name_;
    ViewLock& lock_;
    ViewLock::Sleeper sleeper_;
    std::function<int64_t()> routine_;
    std::atomic<bool> is_stopped_ = false;
    std::mutex jobs_mutex_;
    std::deque<Job> jobs_;
    PThread thread_;
};
