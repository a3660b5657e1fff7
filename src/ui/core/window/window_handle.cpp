#include "ui/core/window/window_handle.h"

#include "ui/core/window/window_parts.h"

int WindowHandle::PostMessage(PMessage message) const
{
    const std::shared_ptr<WindowParts> parts = parts_.lock();
    return parts ? parts->queue.PostMessage(std::move(message)) : -1;
}

void WindowHandle::QueueUICall(std::function<void()> call) const
{
    const std::shared_ptr<WindowParts> parts = parts_.lock();
    if (!parts)
        return;
    if (!element_) {
        parts->queue.QueueUICall(std::move(call));
        return;
    }
    parts->queue.QueueUICall([handle = *this, window = &parts->window, call = std::move(call)] {
        if (handle.element_life_.expired() || handle.element_->Window() != window)
            return;
        const ElementInUse in_use(*handle.element_);
        call();
    });
}
