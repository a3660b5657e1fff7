#pragma once

#include "tests/eventually.h"
#include "ui/core/window/window.h"

#include <atomic>
#include <stdexcept>

// Has the window's looper make the call, and waits for it. It throws when the looper never gets that far,
// since what the call was to check would pass unseen.
inline void call_on_looper(UIWindowBase& window, const std::function<void()>& call)
{
    std::atomic<bool> is_done = false;
    window.PostCall([&] {
        call();
        is_done = true;
    });
    if (!eventually([&] { return is_done.load(); }))
        throw std::runtime_error("The window's looper doesn't finish the call");
}
