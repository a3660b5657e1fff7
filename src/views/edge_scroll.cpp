#include "views/edge_scroll.h"

#include "ui/core/window/window.h"
#include "views/tick_axis.h"

void edge_scroll(TickAxis& axis, ScrollEdges edges, float x)
{
    if (x < edges.left)
        axis.SetOffset(axis.Offset() - round_to_pixel((edges.left - x) / 2));
    else if (x > edges.right)
        axis.SetOffset(axis.Offset() + round_to_pixel((x - edges.right) / 2));
}

bool track_with_edge_scroll(
    UIWindowBase& window, TickAxis& axis, ScrollEdges edges, const std::function<void(PPoint)>& step)
{
    constexpr int64_t pause_us = 10'000;
    PPoint last;
    const bool was_released = window.RepeatWhileMouseDown([&](PPoint at) {
        edge_scroll(axis, edges, at.x);
        step(last = at);
        return pause_us;
    });
    if (was_released && window.GetMouseState().at != last)
        step(window.GetMouseState().at);
    return was_released;
}
