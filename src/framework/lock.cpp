#include "framework/lock.h"

PLock::~PLock()
{
    std::unique_lock guard(mutex_);
    owner_ = std::this_thread::get_id();
    changed_.notify_all();
    changed_.wait(guard, [this] { return waiting_ == 0; });
}

bool PLock::Lock()
{
    std::thread::id self = std::this_thread::get_id();
    std::unique_lock guard(mutex_);
    waiting_++;
    changed_.wait(guard, [&] { return IsRefused(self) || depth_ == 0 || holder_ == self; });
    waiting_--;
    if (IsRefused(self)) {
        changed_.notify_all(); // the destructor may wait for us
        return false;
    }
    holder_ = self;
    depth_++;
    return true;
}

void PLock::Unlock()
{
    std::lock_guard guard(mutex_);
    if (--depth_ == 0)
        changed_.notify_one();
}

void PLock::SetOwner(std::thread::id owner)
{
    std::lock_guard guard(mutex_);
    owner_ = owner;
    changed_.notify_all();
}
