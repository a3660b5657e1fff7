#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <thread>

// A thread that is described first and started by Resume(). Its owner joins it, at the latest by destroying
// this object. A thread may destroy its own object: it then runs to its end alone.
class PThread {
public:
    // What Resume() and Status() give when not 0.
    static constexpr uint32_t nothing_to_run = 0x80000006;
    static constexpr uint32_t not_startable = 0x80000011;
    static constexpr uint32_t refused_by_system = 0x80001102;
    static constexpr uint32_t already_running = 0x80001103;

    // Priorities reach from 5 (lowest) over 10 (normal) to 111 (highest).
    // An exception that leaves the body ends this thread only.
    PThread(const char* name, std::function<void()> body, int priority = 10);
    ~PThread() { Join(); }
    PThread(const PThread&) = delete;
    PThread& operator=(const PThread&) = delete;

    uint32_t Resume();
    void Join();

    uint32_t Status() const { return status_; }
    bool IsCurrent() const { return id_ == std::this_thread::get_id(); }

    static int NiceValue(int priority);

private:
    std::string name_;
    std::function<void()> body_;
    int priority_;
    uint32_t status_;
    std::atomic<std::thread::id> id_{};
    std::thread thread_;
};

// An exception is written to standard error, with the place where it ended up, and goes no further.
void run_guarded(std::string_view place, const std::function<void()>& work);

// In whole milliseconds, rounded down. Less than one only lets other threads go first.
void sleep_us(int64_t microseconds);
