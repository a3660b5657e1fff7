#pragma once

#include "framework/geometry.h"

#include <functional>

class TickAxis;
class UIWindowBase;

// A dragged pointer between these two x scrolls nothing.
struct ScrollEdges {
    static constexpr float band = 32; // how far inside a view's side the scrolling usually begins

    float left = 0;
    float right = 0;
};

// One step: scrolls towards a pointer that is beyond an edge, by half of its distance from that edge.
void edge_scroll(TickAxis& axis, ScrollEdges edges, float x);

// A wait, for a press handler: scrolls so and then calls `step`, at once and every 10 ms, also while the
// pointer rests. The last call is for the place of the release. False when the window closed or the pressed
// element left it.
bool track_with_edge_scroll(
    UIWindowBase& window, TickAxis& axis, ScrollEdges edges, const std::function<void(PPoint)>& step);
