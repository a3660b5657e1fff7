#pragma once

#include "ui/widgets/buttons/button.h"

// A button that shows its value in a small box: a check box or a radio button.
class UICheckBox : public UIButton {
public:
    enum class Kind {
        toggle,
        radio, // a press turns off the other radio buttons of its parent
    };

    // The box, then the label.
    explicit UICheckBox(std::string_view label, Kind kind = Kind::toggle);

    // The caption, which gets a colon, then the box of a toggle: at least `room_for_caption` from the left.
    UICheckBox(float room_for_caption, std::string_view caption, std::optional<PMessage> to_post = {});
};
