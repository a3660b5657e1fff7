#pragma once

#include <functional>
#include <string>
#include <thread>

namespace platform {

// Starts a thread that leaves all signals to the host's threads, except faults of its own.
// The name is cut to 15 bytes. A lower nice value gives more processor time; not being allowed to have it
// is no error. The thread isn't joinable when the system refuses to make one.
std::thread start_thread(std::string name, int nice_value, std::function<void()> body);

}
