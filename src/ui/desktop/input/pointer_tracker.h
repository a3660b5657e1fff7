#pragma once

#include "ui/desktop/input/input_events.h"

#include <atomic>
#include <cstdint>
#include <functional>
#include <optional>

constexpr uint32_t double_click_ms = 500; // at most, from press to press

// What the pointer does in one window, from X's own events: SDL loses sight of a drag at the window's edge as
// long as the host has the keyboard. On the user-interface thread, but for State().
class PointerTracker {
public:
    using Report = std::function<void(const PointerEvent&)>;

    explicit PointerTracker(Report report) : report_(std::move(report)) { }

    void Enter(PPoint at);
    void Leave(PPoint at);
    void Move(PPoint at) { Store(at, State().buttons); }
    void Press(int button, PPoint at, int modifiers, uint32_t time_ms);
    void Release(int button, PPoint at);

    // While the window has grabbed the pointer it follows it everywhere.
    void SetGrabbed(bool is_grabbed);

    // What X answers when asked while a button is held: a release gets lost when the pointer was taken from
    // us.
    void Update(const PointerState& now);

    // Moves wait for the next press or frame: a fast mouse can't flood the window, and the pointer may leave
    // and come back at once when a window manager looks at a click.
    void ReportMove();

    bool IsInside() const { return is_inside_; }
    bool IsHeld() const { return State().buttons != 0; }
    PointerState State() const; // from any thread

private:
    // Small enough to be read without a lock.
    struct PackedState {
        int16_t x = 0;
        int16_t y = 0;
        int32_t buttons = 0;
    };
    struct Click {
        int button = -1;
        int count = 0;
        PPoint at;
        uint32_t time_ms = 0;
    };

    void Store(PPoint at, int buttons);

    Report report_;
    std::atomic<PackedState> state_{PackedState()};
    bool is_inside_ = false;
    bool is_grabbed_ = false;
    std::optional<PPoint> reported_; // where the window saw the pointer last; nothing = it left
    Click last_click_;
};
