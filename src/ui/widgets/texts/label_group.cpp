#include "ui/widgets/texts/label_group.h"

#include "ui/widgets/texts/text_placing.h"
#include "ui/widgets/widget_helpers.h"

namespace {

constexpr float gap_behind_caption = 8;

float row_height()
{
    return PFontEngine::Instance().GetLineHeight();
}

}

UILabelGroup::UILabelGroup(float caption_width, std::string_view caption, std::unique_ptr<UIElement> control)
    : UIElement({0, 0, 1, 1}, {},
        element_flag::draws | element_flag::size_follows_content | element_flag::min_size_from_content,
        {.max_height = 1024}),
      caption_(caption), caption_width_(caption_width)
{
    layout_kind = LayoutKind::custom;
    AddChild(std::move(control));
}

float UILabelGroup::MeasureCaptionColumn()
{
    return std::max(caption_width_, caption_.Width() + gap_behind_caption);
}

void UILabelGroup::OfferCaptionColumn(float width)
{
    if (caption_width_ == aligned)
        caption_width_ = width;
}

void UILabelGroup::ComputeNaturalSize()
{
    if (UIElement* control = ChildAt(0)) {
        control->ComputeNaturalSize();
        const float column = MeasureCaptionColumn();
        limits.min_width = column + control->limits.min_width;
        limits.max_width = column + control->limits.max_width;
        preferred_width = column + control->preferred_width;
        TakeHeightLimits(*control);
        preferred_height = std::max(row_height(), control->preferred_height);
    } else {
        preferred_width = caption_.Width();
        preferred_height = row_height();
        limits = {preferred_width, preferred_width, preferred_height, preferred_height};
    }
    ApplySizeRules();
}

void UILabelGroup::TakeHeightLimits(const UIElement& control)
{
    limits.min_height = std::max(row_height(), control.limits.min_height);
    limits.max_height = std::max(row_height(), control.limits.max_height);
}

bool UILabelGroup::LayoutChildren(float width, float height)
{
    UIElement* control = ChildAt(0);
    if (!control)
        return false;
    TakeHeightLimits(*control);

    const float column = MeasureCaptionColumn();
    const SizeLimits& allowed = control->limits;
    const float control_width = std::min(std::max(width - column, allowed.min_width), allowed.max_width);
    const float control_height = std::min(std::max(height, allowed.min_height), allowed.max_height);
    control->MoveTo(frame.left + column, frame.top, Redraw::no);
    control->ResizeTo(control_width, control_height, Redraw::no);
    return control->LayoutChildren(control_width, control_height);
}

void UILabelGroup::RefreshMetrics()
{
    caption_.DiscardLayout();
    UIElement::RefreshMetrics();
}

void UILabelGroup::Draw(PBufferWindow& buffer)
{
    const PRect place = scrolled_frame(*this);
    caption_.SetColor(widget_color(*this, caption_color));
    caption_.Draw(buffer, place.left, place.top + text_top(caption_, TextHeight::row));
}
