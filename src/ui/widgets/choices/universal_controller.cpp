#include "ui/widgets/choices/universal_controller.h"

#include "ui/widgets/widget_helpers.h"

void UIUniversalController::SetValueAndNotify(int32_t value)
{
    Store(value);
    if (call_and_survive(*this, on_change, *this, ui_action::changed) && IsAttached())
        RefreshControls();
}
