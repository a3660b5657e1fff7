#pragma once

#include <chrono>
#include <functional>
#include <thread>

// Waits for what another thread or program brings about. False after ten seconds.
inline bool eventually(const std::function<bool()>& holds)
{
    auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
    while (!holds()) {
        if (std::chrono::steady_clock::now() > end)
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    return true;
}
