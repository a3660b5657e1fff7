#pragma once

#include "ui/controls/sliders/slider_track.h"

enum class SliderMode { single = 0, range = 0x40 };

// The slider of the phrase's panels, for one value or for a range with two handles.
//
// A single value is pressed like that of a UISliderControl, but is dragged finely with Shift. Of a range, a
// press takes the nearer handle, which pushes the other one, and the right button drags finely.
//
//     auto* slider = panel.Add<UISliderControl2>(0, "Density", "%0F %%", 1, "Min", "Max");
//     slider->SetValue(density);
//     slider->action = [](UISliderControl2& moved, ui_action) { density = moved.GetValue(); };
class UISliderControl2 : public SliderTrack {
public:
    // For formats see slider_format.h. It is 260 pixels wide, unless its owner adds a size rule.
    UISliderControl2(float minimum, const PString& caption, const PString& format, float maximum,
        const PString& left_text = {}, const PString& right_text = {}, SliderMode mode = SliderMode::single);

    // Makes it a range for good, and reports nothing. A first value above the second is lowered to that.
    // The minimum of a range must be its smaller limit.
    void SetValues(float first, float second);

    void MouseDown(const MouseEvent& press) override;

    // A press tells `began`, `changed` for each step, and `finished` unless all is as it was before. The
    // wheel and typing tell only `finished`. The upper handle of a range has codes of its own.
    std::function<void(UISliderControl2&, ui_action)> action;

    float value2 = 0; // the upper end of a range
    float minimum_gap = 0; // that the user must leave between the two

private:
    enum class Handle { first, second };

    void CallAction(ui_action why) override;
    PString FormatCaption() const override;
    SliderLook Look() const override;
    float LimitWheel(float wanted) const override;

    void DragValue(const ValueDrag& drag, const MouseEvent& press);
    void DragRange(const ValueDrag& drag, const MouseEvent& press);
    float RangePositionUnder(float x) const { return ShareOf(frame.Width() - 2, x - frame.left - 1); }
    Handle NearerHandle(float position) const;
    bool MoveHandle(Handle handle, float position);

    SliderMode mode_;
    const PString range_format_;
};
