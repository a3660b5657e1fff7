#pragma once

#include "ui/core/layers/layer_stack.h"

class UIWindowBase;

// The shape of a pop-up layer. One whose root is taller than the monitor shows a part of it, between an arrow
// at each end; it scrolls by moving its root.

// Moves the root to the nearest place that the monitor allows, and gives the layer its area.
void fit_popup(StackedLayer& popup, const UIWindowBase& window);

// Where the root is seen.
PRect popup_sight(const StackedLayer& popup);

// -1 on the upper arrow, 1 on the lower one, else 0.
int popup_arrow_at(const StackedLayer& popup, PPoint at);

bool popup_scrolls(const StackedLayer& popup);

// Into the layer's own pixels.
void draw_popup_arrows(const StackedLayer& popup);
