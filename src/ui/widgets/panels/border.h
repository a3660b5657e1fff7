#pragma once

#include "ui/core/elements/element.h"
#include "ui/widgets/control_frame.h"
#include "ui/widgets/panels/panel_marks.h"

#include <variant>

// A frame around its one child, or a line that separates two groups. Colours are ids of the theme, or
// colours.
class UIBorder : public UIElement {
public:
    enum class Orientation { horizontal, vertical };

    // Frames

    explicit UIBorder(uint32_t color, int width = 1);
    explicit UIBorder(const SideColors& colors, int width = 1); // a side in colour 0 still takes its room
    explicit UIBorder(std::vector<SideColors> lines); // the outermost first

    // Painted like a control, with the child inside `padding`.
    explicit UIBorder(const ControlFrame& look);

    // Separators, 12 pixels thick

    explicit UIBorder(Orientation orientation); // a groove in the middle
    UIBorder(Orientation orientation, std::vector<uint32_t> line_colors); // from the top, or the left

    // The room between the frame's outside and the child.
    Insets Thickness() const;

    void Draw(PBufferWindow& buffer) override;
    void UpdatePreferredSize() override;
    void ComputeNaturalSize() override;
    bool LayoutChildren(float width, float height) override;

    // Of a separator
    float start_inset = 0; // its lines begin and end this far inside the frame
    float end_inset = 0;
    WeakElement<> overlay; // of the same window; drawn once more, over the lines

private:
    struct Plain {
        uint32_t color;
        int width;
    };
    struct Bevel {
        std::vector<SideColors> lines;
    };
    struct Separator {
        Orientation orientation;
        std::vector<uint32_t> line_colors;
    };
    using Look = std::variant<Plain, Bevel, Separator, ControlFrame>;

    UIBorder(Look look, LayoutKind layout);

    void DrawLook(PBufferWindow& buffer, const Plain& plain) const;
    void DrawLook(PBufferWindow& buffer, const Bevel& bevel) const;
    void DrawLook(PBufferWindow& buffer, const Separator& separator) const;
    void DrawLook(PBufferWindow& buffer, const ControlFrame& painted) const;

    Look look_;
};
