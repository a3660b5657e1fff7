#pragma once

// For the root of a layer that must find a new place when the window's size has changed.
class WindowObserver {
public:
    // Comes as a queued call, in the frame after the one that laid the window out.
    virtual void WindowResized() = 0;

protected:
    ~WindowObserver() = default;
};
