#pragma once

#include "ui/core/elements/element.h"
#include "ui/paint/theme/color_ids.h"

// One row of a settings panel: a caption, and to its right a control, which is its only child.
class UILabelGroup : public UIElement, private AlignedCaption {
public:
    // In place of the least width of the caption's column
    static constexpr float as_needed = -1;
    static constexpr float aligned =
        -2; // that of the widest caption in its vertical box, at the first layout

    UILabelGroup(float caption_width, std::string_view caption, std::unique_ptr<UIElement> control = nullptr);

    const PString& Caption() const { return caption_.Text(); }

    void Draw(PBufferWindow& buffer) override;
    void ComputeNaturalSize() override;
    bool LayoutChildren(float width, float height) override;
    void RefreshMetrics() override;
    AlignedCaption* GetAlignedCaption() override { return this; }

    uint32_t caption_color = UIColor::label;

private:
    float MeasureCaptionColumn() override;
    void OfferCaptionColumn(float width) override;
    void TakeHeightLimits(const UIElement& control);

    PStyledText caption_;
    float caption_width_;
};
