#pragma once

#include "ui/core/window/window.h"
#include "ui/widgets/buttons/button.h"
#include "ui/widgets/panels/bubble_layer.h"
#include "ui/widgets/texts/string.h"

// What dialogs, bubbles and questions are made of.

// For a root that is as large as the window, and that only its owner removes.
constexpr LayerFlags window_cover = {.tier = LayerTier::middle, .modal = true, .follows_window_size = true};

// The bubble of a dialog: a column in the window's colours, without a tail, that begins with the title if
// there is one.
std::unique_ptr<UIBubbleLayer> make_dialog_panel(std::string_view title);
void set_up_dialog_panel(UIBubbleLayer& panel, std::string_view title); // the same, for a subclass

// Appends a row whose buttons stand at the right, and appends to that row. All these buttons are equally
// wide.
UIElement& add_button_row(UIElement& panel);
void add_dialog_button(UIElement& row, std::string_view label, UIButton::Callback on_click);

// The room that a bubble may take. In a tiny window it takes some more, and is cut off.
PRect room_for_bubbles(const UIWindowBase& window);

// Wraps a text that is wider.
void keep_within_width(UIString& text, float width);

// Lays a panel out at the size that it prefers, but no larger than the room.
void fit_to_content(UIElement& panel, const PRect& room);

// The nearest place for a panel's top left corner at which the panel lies inside the window.
PPoint corner_inside(const UIElement& panel, PPoint wanted, const PRect& window_bounds);

// Where that corner goes when the panel is centred on a rectangle.
PPoint corner_for_centring(const UIElement& panel, const PRect& on);

// The middle of the target's side that a tail on this side of a bubble touches.
PPoint anchor_on(const PRect& target, TailSide tail);

// Whether a bubble lies inside the window when its tail touches the target.
bool has_room(const UIBubbleLayer& panel, const PRect& target, const PRect& window_bounds);

// Where that of a bubble goes whose tail points at the anchor. Where the bubble would leave the window it is
// pushed back, and its tail slides the other way.
PPoint corner_for_pointing(UIBubbleLayer& bubble, PPoint anchor, const PRect& window_bounds);
