#pragma once

#include "framework/geometry.h"
#include "framework/string.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

class UIElement;
struct KeyEvent;

// Names a layer of a window, also when it is gone already. Never used twice.
enum class LayerId : int64_t { none = 0 };

// Layers of a higher tier lie above all of a lower one. Within a tier the newest is on top.
enum class LayerTier { bottom, middle, top };

// How a layer behaves.
struct LayerFlags {
    LayerTier tier = LayerTier::bottom;
    bool modal = false; // presses outside it don't reach what lies below
    bool never_hit = false; // the pointer goes through it
    bool closes_on_press_inside = false;
    bool closes_on_press_outside = false; // modal layers only
    bool closes_with_others = false; // that press closes the modal layers below it too
    bool passes_press_on = false; // a press outside this modal layer reaches what lies below after all
    bool raised_by_press = false;
    bool movable = false; // by dragging its background
    bool resizable = false; // by dragging its lower right corner
    bool follows_window_size = false;
    bool bubble = false; // its root is a BubbleShape, which layout keeps inside the window
    bool shrinks_to_fit = false; // a bubble with its tail on top gets lower where it would leave the window
    bool shade = false; // has no root: darkens the whole window
};

// The usual layers.
namespace layer_kind {

constexpr LayerFlags panel = {
    .tier = LayerTier::middle, .modal = true, .closes_on_press_outside = true, .raised_by_press = true};
constexpr LayerFlags dialog = {.tier = LayerTier::middle,
    .modal = true,
    .closes_on_press_outside = true,
    .raised_by_press = true,
    .bubble = true};
constexpr LayerFlags bubble = {.tier = LayerTier::middle,
    .modal = true,
    .closes_on_press_inside = true,
    .closes_on_press_outside = true,
    .passes_press_on = true};
constexpr LayerFlags message = {.tier = LayerTier::top, .never_hit = true, .passes_press_on = true};
constexpr LayerFlags help = {.tier = LayerTier::middle, .never_hit = true, .passes_press_on = true};

}

// What a new layer is like, and where it goes.
struct LayerOptions {
    LayerFlags flags = {};
    PPoint at = {}; // of its top left corner; it is moved into the window
    float alpha = 1;
    bool natural_size = false; // else the root keeps the size that it has
    std::optional<int> group = {}; // without one, the window's `layer_set`
};

// A tree of elements above the window's main one: a dialog, a bubble, a menu. Keep its id, not a pointer.
struct Layer {
    LayerId id = LayerId::none;
    UIElement* root = nullptr; // null for a shade
    LayerFlags flags;
    float alpha = 1;
    float alpha_direction = 0; // negative while it fades out
    int group = 0; // it is there while this is 0 or shares a bit with the window's `layer_set`

    // However it is removed. The root is still in the window. Never waits, and calls no context.
    std::function<void()> on_close;

    // The user has dragged its corner.
    std::function<void()> on_resized;

    // The topmost layer that has one gets all keys that no edit takes, and they go nowhere else. For a modal
    // layer the window borrows the keyboard from the host meanwhile. Never waits, and calls no context.
    std::function<void(const KeyEvent&)> on_key;
};

// A change of a layer over time. One that starts while another of that layer runs continues from where that
// one stands.
struct LayerAnimation {
    struct Fade {
        float from = 0;
        float to = 1;
    };
    struct Motion {
        PRect from;
        PRect to;
        bool relayout = false; // else the root is only resized
    };

    int64_t start_us = 0; // on the window's clock
    int64_t duration_us = 0;
    std::optional<Fade> alpha = {};
    std::optional<Motion> frame = {};
    bool ease_out = false; // of the frame
    bool remove_at_end = false;
};

// The side of a speech bubble that has the tail.
enum class TailSide { none = -1, left, top, right, bottom };

// What the window needs to know of the root of a layer with the flag `bubble`.
class BubbleShape {
public:
    virtual ~BubbleShape() = default;

    virtual TailSide GetTailSide() const = 0;
    virtual PPoint GetTailPoint() const = 0; // its tip, from the bubble's top left corner

    // Moves the tail along its side by this distance.
    virtual void PointTailAtY(float distance) = 0;
};

// The root of a pop-up layer that is a menu tells its rows. So a menu opens with its checked row in sight,
// and can be worked without being seen.
class MenuRows {
public:
    struct Row {
        PString label;
        PRect frame; // in the window, also when it is scrolled out of sight
        bool is_checked;
    };

    virtual ~MenuRows() = default;
    virtual std::vector<Row> Rows() const = 0;
};
