#pragma once

#include "ui/core/elements/element.h"
#include "ui/core/layers/layer.h"
#include "ui/widgets/panels/rounded_body.h"

// A speech bubble, for the root of a layer: a rounded panel with a tail that points at what it is about. The
// tail lies inside the frame, so the owner's padding must leave room for it.
class UIBubbleLayer : public UIElement, public BubbleShape {
public:
    explicit UIBubbleLayer(uint32_t color);

    TailSide GetTailSide() const override { return tail_side; }
    PPoint GetTailPoint() const override;

    // Move a tail on the top or bottom, or one on the left or right, by a distance along its side. It stops
    // short of the corners.
    void PointTailAtX(float distance);
    void PointTailAtY(float distance) override;

    void Draw(PBufferWindow& buffer) override;

    RoundedBody body;
    bool has_resize_grip = false; // seen unless the size is fixed
    TailSide tail_side = TailSide::top;
    float tail_fraction = 0; // its place, from the start of its side (0) to the end (1)
    float tail_margin = 0; // its length

private:
    bool HasTailOnTopOrBottom() const { return tail_side == TailSide::top || tail_side == TailSide::bottom; }
    PRect BodyRect() const;
    float TailClearance() const;
    float TailRange() const;
    float TailOffset() const;
    void MoveTail(float distance);
    PRect TailStrip(float from_depth, float to_depth, float start, float end) const;
    void DrawTail(const PBufferWindow& buffer, const PRect& body_rect) const;
};
