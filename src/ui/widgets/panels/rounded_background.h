#pragma once

#include "ui/core/elements/element.h"
#include "ui/widgets/panels/rounded_body.h"

// A panel with rounded corners, for the root of a layer: help, messages, notices. Its owner gives it a layout
// kind and a padding.
class UIRoundedBackground : public UIElement {
public:
    explicit UIRoundedBackground(uint32_t color);
    UIRoundedBackground(uint32_t top_color, uint32_t bottom_color);

    void Draw(PBufferWindow& buffer) override;

    RoundedBody body;
};
