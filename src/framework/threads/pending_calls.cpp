#include "framework/threads/pending_calls.h"

void PendingCalls::Add(std::function<void()> call, PEvent* done)
{
    std::lock_guard guard(mutex_);
    if (!is_closed_)
        entries_.push_back({std::move(call), done});
    else if (done)
        done->Signal();
}

void PendingCalls::Run()
{
    std::vector<Entry> waiting;
    {
        std::lock_guard guard(mutex_);
        waiting.swap(entries_);
    }
    for (Entry& entry : waiting) {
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
