#pragma once

#include "ui/controls/sliders/slider_track.h"

// The slider of settings and colours. A press sets it, with Ctrl to its start; the right button sets it to
// the middle, with Ctrl to its end, and then drags finely. A double click opens an editor for the value.
//
//     auto* slider = panel.Add<UISliderControl>(200, "Randomness", "%0R %%", 1, 0, "Expected", "Random");
//     slider->SetValue(randomness);
//     slider->action = [](UISliderControl& moved, ui_action) { randomness = moved.GetValue(); };
class UISliderControl : public SliderTrack {
public:
    // Either limit may be the larger one. A width below 40 is the usual one. For formats see slider_format.h.
    UISliderControl(float width, const PString& label, const PString& format, float first_limit,
        float second_limit, const PString& left_text = {}, const PString& right_text = {});

    // For a whole number from 0 to 255.
    explicit UISliderControl(const PString& label);

    // They are shown in upper case.
    void SetEndTexts(const PString& left, const PString& right);

    void MouseDown(const MouseEvent& press) override;

    // A press tells `began`, `changed` for each step, and `finished`. The wheel and typing tell only `began`.
    std::function<void(UISliderControl&, ui_action)> action;

    SliderKind kind = SliderKind::fill;
    uint8_t gradient_saturation = 0; // of the hues
    uint8_t gradient_value = 0;

private:
    void CallAction(ui_action why) override;
    SliderLook Look() const override;
    float PositionUnder(float x) const { return ShareOf(frame.Width(), x - frame.left - 1); }
};
