#pragma once

#include "ui/core/elements/element.h"
#include "ui/paint/blend.h"

// The ground of a page or a panel: fills its frame, and holds other elements. With a bevel or a grip it lets
// the user move or resize the whole window.
class UIBackground : public UIElement {
public:
    enum class Fill {
        flat,
        vertical_gradient, // from `color` to `second_color`
        horizontal_gradient,
        bottom_line, // flat, with the lowest row in `second_color`
    };

    // For the second colour of Fill::bottom_line: a bright one of the same hue as `color`.
    static constexpr uint32_t derived_line_color = 1;

    // Colours are ids of the theme, or colours.
    explicit UIBackground(uint32_t fill_color, LayoutKind layout = LayoutKind::manual);

    // Light and dark edges. Dragging it moves the window, dragging its lower right corner resizes that.
    void SetBevel(bool has_bevel);

    // In the lower right corner, which resizes the window.
    void SetGrip(bool has_grip);

    void Draw(PBufferWindow& buffer) override;
    void MouseDown(const MouseEvent& event) override;

    uint32_t color;
    uint32_t second_color = 0;
    uint32_t hatch_color = 0; // of diagonal stripes over the fill; 0 = none
    Fill fill = Fill::flat;
    FillMode blend_mode = FillMode::copy; // of a flat fill

private:
    void HandlesChanged();
    void DrawFill(const PBufferWindow& buffer, uint32_t first) const;
    void DrawBevel(const PBufferWindow& buffer) const;

    bool has_bevel_ = false;
    bool has_grip_ = false;
};
