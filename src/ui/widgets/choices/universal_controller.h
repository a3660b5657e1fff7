#pragma once

#include "ui/widgets/choices/choice_values.h"

using ui_value_info = ChoiceValue<int32_t>;

// A setting that is one of a few whole numbers, or a set of bits, in the form that fits its width:
//
//     auto* order = panel.Add<UIUniversalController>(ChoiceMode::single, choice_style::buttons_or_menu);
//     order->caption = "Order:";
//     order->AddValue("Up", 0)->AddValue("Down", 1)->BindValue(&settings.order);
class UIUniversalController : public ChoiceValues<UIUniversalController, int32_t> {
public:
    UIUniversalController(ChoiceMode mode, ChoiceStyle style) : ChoiceValues(mode, style) { }

    // As if the user had chosen it. Outside a window the forms stay as they are.
    void SetValueAndNotify(int32_t value);
};
