#pragma once

#include "framework/threads/event.h"

#include <functional>
#include <mutex>
#include <vector>

// Calls that any thread leaves for another one, which runs them between its own steps.
class PendingCalls {
public:
    PendingCalls() = default;
    PendingCalls(const PendingCalls&) = delete;
    PendingCalls& operator=(const PendingCalls&) = delete;

    ~PendingCalls() { Close(); }

    // `done` is signalled behind the call.
    void Add(std::function<void()> call, PEvent* done = nullptr);

    // In the order of adding. Calls that are added meanwhile wait for the next time.
    void Run();

    // Drops all calls, now and later. Who waits for one is released.
    void Close();

private:
    struct Entry {
        std::function<void()> call;
        PEvent* done;
    };

    std::mutex mutex_;
    std::vector<Entry> entries_;
    bool is_closed_ = false;
};
