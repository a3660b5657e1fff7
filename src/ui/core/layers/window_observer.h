#pragma once

// For the root of a layer that must find a new place when the window's size has changed.
class WindowObserver {
public:
    // Comes after the window's layout, and before it is painted.
    virtual void WindowResized() = 0;

protected:
    ~WindowObserver() = default;
};
