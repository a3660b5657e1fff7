#pragma once

#include <algorithm>

// A position in pixels.
struct PPoint {
    float x = 0;
    float y = 0;

    bool operator==(const PPoint&) const = default;
};

// A rectangle whose right and bottom edges lie outside it. The default one is empty.
struct PRect {
    float left = 0;
    float top = 0;
    float right = -1;
    float bottom = -1;

    constexpr PRect() = default;
    constexpr PRect(float left_edge, float top_edge, float right_edge, float bottom_edge)
        : left(left_edge), top(top_edge), right(right_edge), bottom(bottom_edge)
    {
    }

    bool operator==(const PRect&) const = default;

    float Width() const { return right - left; }
    float Height() const { return bottom - top; }

    // Whether its edges are in order; it may have no area. For layout and for what must be repainted.
    bool IsValid() const { return left <= right && top <= bottom; }

    // For drawing: there is something to paint. False for edges that are not a number.
    bool HasArea() const { return left < right && top < bottom; }

    bool Contains(PPoint point) const
    {
        return point.x >= left && point.x < right && point.y >= top && point.y < bottom;
    }

    // The overlap, or the empty rectangle when nothing overlaps.
    PRect Intersection(const PRect& other) const
    {
        PRect overlap(std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
            std::min(bottom, other.bottom));
        return HasArea() && overlap.HasArea() && other.HasArea() ? overlap : PRect();
    }

    // The smallest rectangle around both. One that is not valid doesn't count.
    PRect Union(const PRect& other) const
    {
        if (!IsValid() || !other.IsValid())
            return IsValid() ? *this : other;
        return {std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
            std::max(bottom, other.bottom)};
    }

    // Smaller by that much on each side; larger by negative amounts.
    PRect InsetBy(float x, float y) const { return {left + x, top + y, right - x, bottom - y}; }

    PRect MovedBy(float x, float y) const { return {left + x, top + y, right + x, bottom + y}; }
};
