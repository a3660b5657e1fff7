#pragma once

#include <cstdint>
#include <functional>

// Runs the work on a thread of its own and returns at once. Nobody is told when it ends; should the system
// refuse a thread, the work doesn't run. What it shares with others it reaches only under their lock.
void run_async(std::function<void()> work);

// Waits until no such thread is left. False when some still run after that time.
// For the very end of the plug-in: hold no lock that the work may want.
bool wait_for_async_threads(int64_t longest_us);
