#pragma once

#include "ui/widgets/choices/choice_forms.h"

#include <span>

class EditorSettings;

struct SettingOption {
    const char* label;
    int32_t value;
};

// Buttons, or a drop-down field where they don't fit. `value` is one of the settings' values, and a choice
// takes effect.
std::unique_ptr<UIElement> make_setting_choice(EditorSettings& settings, int32_t& value, ChoiceMode mode,
    std::span<const SettingOption> options, std::string_view help);

// Always a drop-down field. A choice reaches the settings as a message with this code.
std::unique_ptr<UIElement> make_setting_menu(
    const int32_t& value, uint32_t code, std::span<const SettingOption> options, std::string_view help);
