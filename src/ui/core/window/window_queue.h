#pragma once

#include "framework/threads/message_handlers.h"

#include <deque>
#include <functional>

struct WindowParts;

// What other threads post to a window: messages for its looper, and calls that show something.
class WindowQueue {
public:
    explicit WindowQueue(WindowParts& parts) : parts_(parts) { }

    // From any thread

    int PostMessage(PMessage message); // 0, or -1 when the window is ending
    int PostCall(std::function<void()> call); // for the looper
    void QueueUICall(std::function<void()> call);

    MessageHandlers handlers;

    // With the lock

    bool Dispatch(PMessage& message); // true when somebody took it
    void RunUICalls(); // those that are queued now

private:
    void AnswerQuitRequest(const PMessage& request);

    WindowParts& parts_;
    std::mutex calls_mutex_;
    std::deque<std::function<void()>> calls_;
};
