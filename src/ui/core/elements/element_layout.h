#pragma once

#include "ui/core/elements/element_references.h"

// How an element places its children.
enum class LayoutKind {
    manual, // not at all: a leaf, or one whose owner places them
    horizontal,
    vertical,
    grid, // vertical; its children are horizontal rows whose columns line up
    custom, // by its own LayoutChildren and ComputeNaturalSize
};

// Size modes: how much of a box's length a child gets. A positive number is a weight: such children share
// what the others leave, by their weights.
constexpr float size_proportional = 0; // a share in proportion to its preferred size
constexpr float size_exact = -2; // its preferred width and height, whatever the room

// For SetSizeLimits: this limit, or the size mode, stays as it is.
constexpr float size_unchanged = -4;

// A preferred size that has to be measured again.
constexpr float size_unknown = -1;

// Places across the direction of a box. Any number between them will do.
constexpr float align_start = 0;
constexpr float align_center = 0.5f;
constexpr float align_end = 1;

// Whether children that have a preferred size already are measured again.
enum class Measure { where_unknown, all };

// What the children of an element ask for, taken together.
struct SizeRange {
    struct Extent {
        float min = 0;
        float max = 0;
        float preferred = 0;
    };
    struct Direction {
        Extent largest;
        Extent sum;
        float smallest_max = 100000;
    };

    Direction width;
    Direction height;
    float size_modes = 0; // their sum
};

// Changes a panel when its room falls to a threshold (narrow), and back when it grows beyond it (wide).
struct ui_layout_switch {
    enum class Axis { width, height };
    enum class Action {
        hide_when_narrow,
        replace_when_narrow, // `replacement` is shown in place of `target`
        vertical_when_narrow, // the target's layout kind; horizontal when wide
        horizontal_when_narrow,
    };
    enum class State { unknown, narrow, wide };

    // Thresholds that follow the element's own sizes
    static constexpr float at_minimum = -1;
    static constexpr float at_preferred = -2;

    bool enabled = true;
    Axis axis = Axis::width;
    float threshold = at_minimum; // or pixels
    Action action = Action::hide_when_narrow;
    WeakElement<> target = {};
    WeakElement<> replacement = {};
    State state = State::unknown;
};

// A caption in front of a control. A vertical box lines up those of its children.
class AlignedCaption {
public:
    // The width that it needs, with its gap.
    virtual float MeasureCaptionColumn() = 0;

    // The widest in the box. A caption that wants to line up takes it.
    virtual void OfferCaptionColumn(float width) = 0;

protected:
    ~AlignedCaption() = default;
};
