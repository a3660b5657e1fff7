#pragma once

#include "ui/core/window/window.h"

#include <atomic>
#include <deque>

// What is dragged into a window, out of it, and from one of its elements to another.
class Drags {
public:
    explicit Drags(WindowParts& parts) : parts_(parts) { }

    // From the user-interface thread.
    void Note(const DragEvent& event);

    // A wait. True when somebody took the message.
    bool Drag(const PMessage& message, const DragImages& images);

    bool IsOwn(const PString& file) const;

private:
    // As drop targets find it in "drop_effect".
    enum class Effect { copy = 1, move = 2, link = 4 };

    Effect CurrentEffect() const;
    bool DragFiles(const PMessage& message, const DragImages& images);
    bool DragInside(PMessage message, const DragImages& images);
    bool FollowUntilRelease(PMessage& message, const DragImages& images);
    bool Drop(PMessage& message, PPoint at, Effect effect);

    WindowParts& parts_;
    std::deque<PString> own_files_; // one for each drag out whose end the looper hasn't come to yet
    std::atomic<bool> has_several_effects_ = false; // our own drag lets the modifiers choose
};
