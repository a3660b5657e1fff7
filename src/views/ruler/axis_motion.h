#pragma once

#include "ui/core/window/window.h"

class TickAxis;

// Moves a tick axis smoothly, with the frames of an element's window: a glide to an offset, or to a zoom.
// There is one motion at a time. It ends when somebody else scrolls, zooms or holds the axis; a glide to an
// offset also with the next press.
class AxisMotion {
public:
    // The element owns this motion.
    AxisMotion(UIElement& owner, TickAxis& axis) : owner_(owner), axis_(axis) { }

    void ScrollBy(double pixels); // beyond the target of a glide that is still going on
    void ZoomTo(double zoom); // ends at the range's start
    void Stop();

    bool IsZooming() const { return !target_offset_ && IsGoingOn(); }

private:
    using Step = std::function<bool(int64_t elapsed_us)>; // false: it has arrived

    void Start(Step step);
    bool IsGoingOn() const;

    UIElement& owner_;
    TickAxis& axis_;
    TimerId timer_ = TimerId::none;
    std::optional<double> target_offset_; // of a glide

    // Where the last step has left the axis
    double zoom_ = 0;
    double offset_ = 0;
};
