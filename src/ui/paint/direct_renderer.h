#pragma once

#include "ui/paint/pixel_buffer.h"
#include "ui/paint/text/styled_text.h"

#include <array>
#include <memory>
#include <vector>

// A place along one axis of a picture, and so many pixels further.
struct PAnchor {
    enum Place { near, center, far, share };
    static constexpr int frame = -1, itself = -2;

    Place place = near; // the left or upper edge
    float offset = 0;
    int of = frame; // or the index of an earlier primitive
    int percent = 0; // for `share`: of the way from the near to the far edge
};

struct PAnchorPoint {
    PAnchor x, y;
};

// A small picture that is described once, by what is anchored to what, and drawn at any size: the shape of a
// tab with its label.
class PDirectRenderer {
public:
    enum class Kind {
        pixel, // the first corner
        level_line, // along the upper edge
        upright_line, // along the left edge
        line, // from the first corner to the second
        outline,
        area,
        text, // the first corner is its upper left one; where that is anchored to a centre, the text's middle
        nothing, // for others to be anchored to
        gradient, // from colour 0 to colour 1
        image, // placed like a text
        shaded_outline, // top, right, bottom and left in colours 0 to 3, without the corner pixels
        corner_pixels, // clockwise from the upper left one in colours 0 to 3
        tab, // opaque, from colour 0 above to colour 1 below, rounded above
    };

    // Covers the whole frame unless it is anchored elsewhere.
    struct Primitive {
        Kind kind = Kind::nothing;
        PAnchorPoint first = {};
        PAnchorPoint second = {{PAnchor::far}, {PAnchor::far}};
        std::array<uint32_t, 4> colors{};
        FillMode mode = FillMode::copy;
        PAnchorPoint gradient_start = {}, gradient_end = {};
        std::unique_ptr<PStyledText> text = {};
        PBufferWindow image = {};
        std::vector<uint32_t> image_pixels = {}; // when nobody else keeps them
    };

    // Returns the index of the primitive. It lies over the earlier ones.
    int Add(Primitive primitive);

    // Finds the place of every primitive, unless the frame is the same as before.
    void SetFrame(const PRect& frame);
    const PRect& Frame() const { return frame_; }
    const PRect& RectOf(int index) const { return rects_[index]; }

    // The same after a change of the primitives.
    void ResolveGeometry();

    void Draw(const PBufferWindow& buffer) const;

private:
    using Edge = float PRect::*;

    void PlaceEdges(const PAnchor& first, const PAnchor& second, int own, Edge near, Edge far);
    float Resolve(const PAnchor& anchor, int own, Edge near, Edge far) const;
    PPoint Resolve(const PAnchorPoint& point, int own) const;
    void DrawPrimitive(const PBufferWindow& buffer, int index) const;

    PRect frame_;
    std::vector<Primitive> primitives_;
    std::vector<PRect> rects_; // where they are
};
