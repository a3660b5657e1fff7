#pragma once

#include "framework/threads/thread.h"

#include <functional>
#include <memory>

class WindowLoop;

// The only thread that touches SDL. The first user starts it, the last one joins it.
class UIThread {
public:
    // Null when there is no display.
    static std::shared_ptr<UIThread> Get();
    ~UIThread();
    UIThread(const UIThread&) = delete;

    // Runs in order, before the next frame.
    void Post(std::function<void()> call);

    // Waits for it; at once on the thread itself. False when the thread has ended.
    // Never wait with a lock that painting needs.
    bool Call(const std::function<void()>& call);

    static bool IsCurrent(); // on the thread itself

private:
    friend class PlatformWindow;
    struct State;

    UIThread();
    WindowLoop& Loop(); // on the thread itself

    std::shared_ptr<State> state_; // outlives this object when the last user is the thread itself
    PThread thread_;
};
