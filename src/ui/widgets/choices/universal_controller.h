#pragma once

#include "framework/list.h"
#include "ui/widgets/choices/choice_forms.h"
#include "ui/widgets/choices/ui_action.h"

// A labelled value of a choice; with ChoiceMode::bits the value is a mask.
struct ui_value_info : ChoiceEntry {
    int32_t value = 0;
};

// A setting that is one of a few whole numbers, or a set of bits, in the form that fits its width:
//
//     auto* order = panel.Add<UIUniversalController>(ChoiceMode::single, choice_style::buttons_or_menu);
//     order->caption = "Order:";
//     order->AddValue("Up", 0)->AddValue("Down", 1)->BindValue(&settings.order);
class UIUniversalController : public ChoiceForms {
public:
    UIUniversalController(ChoiceMode mode, ChoiceStyle style) : ChoiceForms(mode, style) { }

    UIUniversalController* AddValue(std::string_view label, int32_t value);

    // The variable is the value from now on, and must outlive the control. Null unbinds.
    UIUniversalController* BindValue(int32_t* variable);

    int32_t GetValue() const { return variable_ ? *variable_ : value_; }
    void SetValue(int32_t value); // calls nobody

    // As if the user had chosen it. Outside a window the forms stay as they are.
    void SetValueAndNotify(int32_t value);

    TObjectList<ui_value_info*> values; // in the order in which they are shown
    std::function<void(UIUniversalController&, ui_action)> on_change; // may delete the control

private:
    int CountEntries() const override { return values.Count(); }
    ChoiceEntry& EntryAt(int index) override { return *values.ItemAt(index); }
    bool HasValueOf(int entry) const override { return GetValue() == values.ItemAt(entry)->value; }
    bool HasBitsOf(int entry) const override { return (GetValue() & values.ItemAt(entry)->value) != 0; }
    void ChangeValue(int entry, Change change) override;
    void Store(int32_t value);

    int32_t value_ = 0;
    int32_t* variable_ = nullptr;
};
