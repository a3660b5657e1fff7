#pragma once

#include "ui/core/elements/element.h"
#include "ui/paint/theme/color_ids.h"

// A striped area onto which the user drags a file. Its stripes tell whether it takes what is over it, and
// `on_drop` gets that. A click shows its help at once.
class UIDropTarget : public UIElement {
public:
    enum class DragState { none, accepted, refused };

    // On a light window a darker green is drawn in its place.
    static constexpr uint32_t bright_green = 0xFF44FF44;

    // It accepts files, and says "Drop MIDI".
    UIDropTarget();

    // The code of a dragged message.
    void AddAcceptedType(uint32_t kind) { AcceptDrops(kind); }

    const PString& Caption() const { return caption_.Text(); }
    void SetCaption(std::string_view caption);

    // For names of the user's: brackets are text.
    void SetPlain(bool is_plain);

    DragState GetDragState() const { return drag_state_; }

    void Draw(PBufferWindow& buffer) override;
    void MouseDown(const MouseEvent& event) override;
    void MouseOver(PPoint at, Hover hover, PMessage* drag) override;
    void Drop(PPoint at, PMessage* message) override;
    void OnDetachedFromWindow() override;
    void UpdatePreferredSize() override;
    void RefreshMetrics() override;

    // Ids of the theme, or colours
    uint32_t background_color = UIColor::button;
    uint32_t edge_color = UIColor::button_edge;
    uint32_t caption_color = UIColor::button_text;
    uint32_t idle_stripe_color = 0xFF999999;
    uint32_t accepted_stripe_color = bright_green;
    uint32_t refused_stripe_color = 0xFFFF4444;

private:
    void SetDragState(DragState state);
    uint32_t StripeColor() const;
    void DrawCaption(PBufferWindow& buffer, const PRect& inside);

    PStyledText caption_{"Drop MIDI"};
    DragState drag_state_ = DragState::none;
};
