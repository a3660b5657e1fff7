#include "ui/core/input/scroll_momentum.h"

#include "ui/core/elements/element.h"
#include "ui/core/window/window.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int64_t shortest_wheel_gap_us = 12'000;

void accelerate(scroll_momentum& momentum, float gain)
{
    float limit = scroll_max_speed;
    momentum.speed = std::max(std::min(momentum.speed + gain, limit), -limit);
}

void start_unless_running(scroll_momentum& momentum, UIElement& owner, MomentumStep step)
{
    if (owner.Window()->HasTimer(momentum.timer))
        return;
    momentum = {};
    momentum.timer = owner.Window()->AddGlide(&owner, std::move(step));
}

} // namespace

int scroll_momentum::TakePixels()
{
    float way = speed + remainder;
    float pixels = std::floor(way + 0.5f);
    remainder = way - pixels;
    return static_cast<int>(pixels);
}

void wheel_momentum_push(scroll_momentum& momentum, float delta, UIElement& owner, MomentumStep step)
{
    if (!owner.Window())
        return;
    start_unless_running(momentum, owner, std::move(step));
    int64_t now = owner.Window()->Now();
    if (momentum.last_wheel_us && now - *momentum.last_wheel_us < shortest_wheel_gap_us)
        return;
    momentum.last_wheel_us = now;
    accelerate(momentum, delta > 0 ? -scroll_wheel_step : +scroll_wheel_step);
}

void wheel_momentum_set_mode(
    scroll_momentum& momentum, scroll_momentum::Mode mode, UIElement& owner, MomentumStep step)
{
    if (mode != scroll_momentum::Mode::coasting && owner.Window())
        start_unless_running(momentum, owner, std::move(step));
    momentum.mode = mode;
}

bool wheel_momentum_step(scroll_momentum& momentum)
{
    if (momentum.mode != scroll_momentum::Mode::coasting) {
        float gain = scroll_auto_acceleration;
        accelerate(momentum, momentum.mode == scroll_momentum::Mode::towards_start ? -gain : gain);
        return true;
    }
    float slower = std::abs(momentum.speed) - scroll_deceleration;
    if (momentum.speed == 0 || slower < 0) {
        momentum = {};
        return false;
    }
    momentum.speed = std::copysign(slower, momentum.speed);
    return true;
}
