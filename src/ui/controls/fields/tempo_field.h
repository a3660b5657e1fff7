#pragma once

#include "ui/controls/fields/text_field.h"

#include <array>

// The tempo as "120.00 BPM". It is dragged, wheeled, typed after a double click, or tapped with the right
// button.
class UITempoController2 : public TextField {
public:
    UITempoController2();

    // Keeps it within the limits and shows it. It calls nobody.
    void SetTempo(float bpm);

    // In beats a minute
    float minimum = 10;
    float maximum = 360;
    float tempo = 120;

    PString help_when_disabled; // why, in place of how it is changed

    std::function<void(UITempoController2&)> on_change; // may delete the control

    PRect GetTextRect() override { return frame; }
    void MouseDown(const MouseEvent& press) override;
    void MouseWheel(const WheelEvent& wheel) override;
    void PrepareHelp(PPoint at) override;

private:
    float MeasureWidth() override;
    void Change(double bpm);
    void Report();
    void Drag(const MouseEvent& press);
    void OpenEntry();
    void Tap(int64_t now_us);

    std::array<int64_t, 5> tap_times_us_ = {}; // the newest first
    size_t taps_in_series_ = 0;
};
