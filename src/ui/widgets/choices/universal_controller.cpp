#include "ui/widgets/choices/universal_controller.h"

#include "ui/widgets/widget_helpers.h"

UIUniversalController* UIUniversalController::AddValue(std::string_view label, int32_t value)
{
    ui_value_info* entry = values.Add(std::make_unique<ui_value_info>());
    entry->label = label;
    entry->value = value;
    return this;
}

UIUniversalController* UIUniversalController::BindValue(int32_t* variable)
{
    variable_ = variable;
    SetValue(GetValue());
    return this;
}

void UIUniversalController::Store(int32_t value)
{
    value_ = value;
    if (variable_)
        *variable_ = value;
}

void UIUniversalController::SetValue(int32_t value)
{
    Store(value);
    RefreshControls();
}

void UIUniversalController::SetValueAndNotify(int32_t value)
{
    Store(value);
    if (call_and_survive(*this, on_change, *this, ui_action::changed) && IsAttached())
        RefreshControls();
}

void UIUniversalController::ChangeValue(int entry, Change change)
{
    const int32_t chosen = values.ItemAt(entry)->value;
    switch (change) {
    case Change::take_value:
        return SetValueAndNotify(chosen);
    case Change::clear_value:
        return SetValueAndNotify(0);
    case Change::set_bits:
        return SetValueAndNotify(GetValue() | chosen);
    case Change::clear_bits:
        return SetValueAndNotify(GetValue() & ~chosen);
    case Change::flip_bits:
        return SetValueAndNotify(GetValue() ^ chosen);
    }
}
