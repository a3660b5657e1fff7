#pragma once

#include "ui/controls/builders/spec_value.h"

#include <functional>

class UIMenuField;

// The drop-down fields of the builders in spec_controls.h. A choice is written into the variable, and then
// the callback runs, which may be empty, and may delete the field.

// One choice is checked. One whose label is "!label|label with the answer|prompt" asks the user for its
// value.
std::unique_ptr<UIMenuField> make_choice_menu(
    SpecVariable variable, const UIspec& spec, std::function<void()> callback);

// Each choice switches its bits on or off.
std::unique_ptr<UIMenuField> make_flags_menu(
    SpecVariable variable, const UIspec& spec, std::function<void()> callback);
