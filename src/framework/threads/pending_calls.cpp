#include "framework/threads/pending_calls.h"

#include "platform/clock.h"

#include <algorithm>
#include <iterator>

void PendingCalls::Add(std::function<void()> call, PEvent* done, int64_t due_us)
{
    std::lock_guard guard(mutex_);
    if (!is_closed_)
        entries_.push_back({std::move(call), done, due_us});
    else if (done)
        done->Signal();
}

void PendingCalls::RunDue()
{
    std::vector<Entry> due;
    {
        std::lock_guard guard(mutex_);
        int64_t now_us = platform::steady_us();
        auto first_due = std::stable_partition(
            entries_.begin(), entries_.end(), [now_us](const Entry& entry) { return entry.due_us > now_us; });
        due.assign(std::make_move_iterator(first_due), std::make_move_iterator(entries_.end()));
        entries_.erase(first_due, entries_.end());
    }
    for (Entry& entry : due) {
        if (entry.call)
            entry.call();
        if (entry.done)
            entry.done->Signal();
    }
}

void PendingCalls::Close()
{
    std::vector<Entry> dropped;
    {
        std::lock_guard guard(mutex_);
        is_closed_ = true;
        dropped.swap(entries_);
    }
    for (const Entry& entry : dropped) {
        if (entry.done)
            entry.done->Signal();
    }
}
