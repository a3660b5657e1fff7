#pragma once

#include "ui/core/window/window.h"

#include <atomic>

// What is dragged into a window, out of it, and from one of its elements to another.
class Drags {
public:
    explicit Drags(WindowParts& parts) : parts_(parts) { }

    // From the user-interface thread.
    void Note(const DragEvent& event);

    // A wait. True when somebody took the message.
    bool Drag(const PMessage& message, const DragImages& images);

    const PString& Tag() const { return tag_; }

private:
    // As drop targets find it in "drop_effect".
    enum class Effect { copy = 1, move = 2, link = 4 };

    Effect CurrentEffect() const;
    bool DragFiles(const PMessage& message, const DragImages& images);
    bool DragInside(PMessage message, const DragImages& images);
    bool FollowUntilRelease(PMessage& message, const DragImages& images);
    bool Drop(PMessage& message, PPoint at, Effect effect);

    WindowParts& parts_;
    PString tag_;
    std::atomic<bool> has_several_effects_ = false; // our own drag lets the modifiers choose
};
