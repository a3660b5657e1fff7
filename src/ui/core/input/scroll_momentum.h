#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <optional>

class UIElement;
enum class TimerId : int64_t;

// The feel of all scrolling in the process, in pixels per frame. The preferences set them.
inline std::atomic<float> scroll_wheel_step = 4; // gained with each turn of the wheel
inline std::atomic<float> scroll_max_speed = 50;
inline std::atomic<float> scroll_auto_acceleration = 0.25f; // gained in each frame of auto-scrolling
inline std::atomic<float> scroll_deceleration = 0.5f; // lost in each frame of coasting

// The motion of something that scrolls. Its owner moves in the steps of a glide of the window:
//
//     wheel_momentum_push(momentum_, wheel.delta, *this, [this](int64_t) {
//         return wheel_momentum_step(momentum_) && ScrollBy(momentum_.TakePixels());
//     });
//
// However the timer ends, the next motion starts from rest.
struct scroll_momentum {
    enum class Mode { coasting, towards_start, towards_end };

    TimerId timer{};
    Mode mode = Mode::coasting;
    float speed = 0; // pixels per frame, negative towards the start
    float remainder = 0; // the fraction of a pixel that is carried to the next frame
    std::optional<int64_t> last_wheel_us;

    // The whole pixels to move by in this frame.
    int TakePixels();
};

using MomentumStep = std::function<bool(int64_t elapsed_us)>;

// Adds a turn of the wheel, unless the last one was less than 12 ms ago, and sees to it that the timer runs.
// A positive delta scrolls towards the start. Without a window nothing happens.
void wheel_momentum_push(scroll_momentum& momentum, float delta, UIElement& owner, MomentumStep step);

// For auto-scrolling: sets the mode and sees to it that the timer runs, if there is any motion.
void wheel_momentum_set_mode(
    scroll_momentum& momentum, scroll_momentum::Mode mode, UIElement& owner, MomentumStep step);

// Changes the speed by one frame. False when the motion has stopped.
bool wheel_momentum_step(scroll_momentum& momentum);
