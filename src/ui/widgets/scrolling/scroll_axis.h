#pragma once

class UIElement;

// The arithmetic of scrolling in one direction: a view that slides along a content. All lengths are in the
// units of the content. Content that fits into the view, or has no length, stays at its start.
struct scroll_axis {
    double start = 0; // of the content
    double length = 0;
    double visible = 0; // the length of the view
    double offset = 0; // where the view begins

    enum class Direction { horizontal, vertical };

    // Of an element that draws its content at the offsets of its scroll record.
    static scroll_axis OfContent(const UIElement& element, Direction direction);

    // Of an element that is scrolled by moving its frame behind its scroll bounds.
    static scroll_axis OfFrame(const UIElement& element, Direction direction);

    bool Fits() const { return length <= 0 || visible >= length; }
    double LastOffset() const;
    double Clamped(double some_offset) const;

    // Both from 0 to 1: how far the view has come, and how much of the content it shows.
    double Position() const;
    double Proportion() const;
    double OffsetAt(double position) const;

    // Where a motion leads, and whether an end of the content has stopped it.
    struct Step {
        double offset = 0;
        bool is_stopped = false;
    };
    Step StepBy(double distance) const;
};
