#pragma once

#include "ui/core/elements/element.h"

class UIButton;

// A bar of segments: radio buttons or toggles, in one row or flowing into several. Add UIButtons as its
// children. It gives them their behaviour and their looks whenever it is measured.
class UIButtonGroup : public UIElement {
public:
    // Whether it flows into rows, and how narrow it may get then.
    enum class Wrap { never = 0, to_half_width = 1, to_widest_button = 2 };

    struct Options {
        bool is_radio = false; // else each button is a toggle
        Wrap wrap = Wrap::never;
        bool is_flat = false; // texts without frames
        bool has_row_font = false; // and the height of a row
        bool is_tight = false; // little room around the labels, whatever the buttons' own padding
    };

    UIButtonGroup();
    explicit UIButtonGroup(const Options& group_options);

    Options options;
    bool shares_radio_with_siblings = false; // one button is on in all groups of its parent
    bool resets_text_colors = false; // see button_behaviour::resets_text_color
    float line_spacing = 2; // between rows; `spacing` lies between neighbours, and is 0 at first
    float wrap_width = 400; // until it has been given a width

    void ComputeNaturalSize() override;
    bool LayoutChildren(float width, float height) override;
    void SetEnabled(bool enabled) override; // of its buttons too

private:
    // Where the children go, from the group's corner, and what they cover.
    struct Flow {
        std::vector<std::pair<UIElement*, PPoint>> places;
        float width = 0;
        float height = 0;
    };

    void ApplyButtonStyle();
    void ApplyBehaviour(UIButton& button) const;
    void ApplyLooks(UIButton& button) const;
    Flow FlowInto(float width) const;
    float MinimumWidth(const SizeRange& children) const;

    float given_width_ = size_unknown;
    float natural_height_ = 0;
};
