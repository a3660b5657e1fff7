#pragma once

#include "ui/core/input_events.h"

#include <functional>
#include <memory>

// Hears of what other programs drag over our windows: one for the process, on an X connection of its own.
// Lives on the user-interface thread.
class DropWindow {
public:
    // Told with the window that the drag is over, one of those added.
    using Listener = std::function<void(NativeHandle window, const DragEvent& event)>;

    // Null when X refuses.
    static std::unique_ptr<DropWindow> Open(Listener listener);
    ~DropWindow();

    // One of our windows, already in its place inside the host's. It may have been destroyed by the host when
    // it is removed.
    void Add(NativeHandle window);
    void Remove(NativeHandle window);

    // The thread sleeps until this can be read, then handles what came; while a window is open it also does
    // so in every frame.
    int Descriptor() const;
    void HandleEvents();

private:
    struct State;

    explicit DropWindow(std::unique_ptr<State> state);

    std::unique_ptr<State> state_;
};
