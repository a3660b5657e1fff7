#pragma once

#include <functional>
#include <memory>

class PMessage;
class UIElement;
struct WindowParts;

// How the host's threads, the application and workers reach a window: they only post. Copy it freely. It does
// nothing once the window is gone, and neither does an empty one.
class WindowHandle {
public:
    WindowHandle() = default;

    // For the window's looper. 0, or -1 when the window is gone.
    int PostMessage(PMessage message) const;

    // Calls run in their order, under the window's lock. They show something, and never wait. A handle that
    // was made for an element drops them when that has left the window.
    void QueueUICall(std::function<void()> call) const;

private:
    friend class UIWindowBase;

    std::weak_ptr<WindowParts> parts_;
    UIElement* element_ = nullptr;
    std::weak_ptr<const void> element_life_;
};
