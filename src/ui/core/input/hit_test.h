#pragma once

#include "framework/geometry.h"

#include <cstdint>

class LayerStack;
class UIElement;
struct StackedLayer;

// Which element lies under a point. Nothing here changes anything.

// What an element must take to be hit.
struct HitKind {
    enum class Input { hover, press, drop };

    Input input = Input::hover;
    uint32_t drop_kind = 0;
};

// Where a parent shows this child, if that is not simply its frame; else invalid.
PRect viewport_of(const UIElement& parent, const UIElement& child);

// The deepest one in a tree; of equally deep ones the last.
UIElement* element_hit(UIElement& root, HitKind kind, PPoint at);

// The topmost layer that holds the point, with what is hit in it. Layers that are faint, fading out, never
// hit or of another group are passed over.
struct LayerHit {
    StackedLayer* layer = nullptr;
    UIElement* element = nullptr;
};
LayerHit layer_hit(const LayerStack& layers, HitKind kind, PPoint at);

// In the layers, else in the main tree. While there is a pop-up layer, nothing below is hit.
UIElement* element_at_point(const LayerStack& layers, UIElement& root, HitKind kind, PPoint at);

struct DropTarget {
    UIElement* element = nullptr;
    bool is_covered = false; // by a layer
};
DropTarget find_drop_target(const LayerStack& layers, UIElement& root, uint32_t drop_kind, PPoint at);

// The deepest element with help. What lies below a modal layer offers none.
UIElement* find_help_element(const LayerStack& layers, UIElement& root, PPoint at);
