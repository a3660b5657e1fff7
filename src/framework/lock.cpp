#include "framework/lock.h"

bool PLock::Lock()
{
    if (IsRefused())
        return false;
    mutex_.lock();
    if (!IsRefused())
        return true;
    mutex_.unlock();
    return false;
}

bool PLock::IsRefused() const
{
    std::thread::id owner = owner_;
    return owner != std::thread::id() && owner != std::this_thread::get_id();
}
