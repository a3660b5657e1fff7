#pragma once

#include <atomic>
#include <mutex>

struct WindowParts;

// How a window starts, opens, closes and ends. Any thread may call; only Quit() may wait.
class WindowLife {
public:
    explicit WindowLife(WindowParts& parts) : parts_(parts) { }

    int Run();
    void Open();
    void Close();
    void Quit();

    bool HasThreads() const { return has_threads_; }
    bool IsOpen() const { return is_open_; }
    bool IsQuitting() const { return is_quitting_; }

    // A wait that sees this change has outlived its opening.
    int CountClosings() const { return closings_; }

private:
    void BecomeOpen();
    void BeginClosing();
    void FinishClosing();
    void TidyUp();
    void End();

    WindowParts& parts_;
    std::atomic<bool> has_threads_ = false;
    std::atomic<bool> is_open_ = false;
    std::atomic<bool> is_quitting_ = false;
    std::atomic<int> closings_ = 0;
    bool has_ended_ = false; // under the window's lock

    std::mutex mutex_; // for the steps from one state to the next
    bool is_closing_ = false; // handlers are still returning, or the looper hasn't tidied up yet
    bool wants_to_open_ = false;
};
