#pragma once

#include "framework/objects/option_spec.h"

#include <functional>
#include <memory>

class UIElement;

// Finished controls, with caption and help, made from the description of a setting:
//
//     panel.AddChild(build_spec_control_short(&settings.biggest_leap, markov_specs::biggest_leap, store));
//
// The control is named after its caption, "Biggest leap allowed", and the ends of a range of notes are "Note
// range, lowest" and "Note range, highest". It shows the variable as it is now, and doesn't follow it. What
// the user sets is written into the variable, which must outlive the control; then the callback runs, if
// there is one. A kind of control that the type can't have gives an empty element.

using SpecCallback = std::function<void()>;

std::unique_ptr<UIElement> build_spec_control_int(
    int32_t* variable, const UIspec& spec, SpecCallback callback = {});
std::unique_ptr<UIElement> build_spec_control_schar(
    int8_t* variable, const UIspec& spec, SpecCallback callback = {});
std::unique_ptr<UIElement> build_spec_control_string(
    PString* variable, const UIspec& spec, SpecCallback callback = {});

// For a range of notes or a range slider, `variable` is an array of two: the lower and the upper end.
std::unique_ptr<UIElement> build_spec_control_short(
    int16_t* variable, const UIspec& spec, SpecCallback callback = {});
std::unique_ptr<UIElement> build_spec_control_float(
    float* variable, const UIspec& spec, SpecCallback callback = {});

// A range of notes whose ends are variables of their own. One end pushes the other away.
std::unique_ptr<UIElement> build_spec_range_short(
    int16_t* lowest, int16_t* highest, const UIspec& spec, SpecCallback callback = {});
