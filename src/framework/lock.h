#pragma once

#include "framework/string.h"

#include <atomic>
#include <mutex>
#include <thread>

// A lock that its holder may take again. While it is reserved for one thread, others are refused at once
// instead of waiting: that is how something shuts its users out before it ends.
// Take it through a guard: `LockGuard guard(lock_); if (!guard) return;`
class PLock {
public:
    explicit PLock(const PString& name = {}) : name_(name) { }
    PLock(const PLock&) = delete;
    PLock& operator=(const PLock&) = delete;

    // False when the lock is reserved for another thread, also when that happened during the wait.
    bool Lock();
    void Unlock() { mutex_.unlock(); }

    // Reserves the lock for a thread; no id gives it back to all. Who holds the lock now keeps it.
    void SetOwner(std::thread::id owner) { owner_ = owner; }

    const PString& Name() const { return name_; }

private:
    bool IsRefused() const;

    PString name_;
    std::recursive_mutex mutex_;
    std::atomic<std::thread::id> owner_{};
};

// Holds a lock, a looper or whatever else has Lock() and Unlock() to the end of its scope,
// and tells whether it got it.
template <typename Lockable> class [[nodiscard]] LockGuard {
public:
    explicit LockGuard(Lockable& lockable) : held_(lockable.Lock() ? &lockable : nullptr) { }
    ~LockGuard()
    {
        if (held_)
            held_->Unlock();
    }
    LockGuard(const LockGuard&) = delete;
    LockGuard& operator=(const LockGuard&) = delete;

    explicit operator bool() const { return held_; }

private:
    Lockable* held_;
};
