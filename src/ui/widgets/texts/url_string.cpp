#include "ui/widgets/texts/url_string.h"

#include "ui/widgets/texts/text_placing.h"
#include "ui/widgets/widget_helpers.h"

#include <utility>

UIURLString::UIURLString(const PString& text)
    : UIElement(element_flag::draws | element_flag::takes_presses | element_flag::takes_hover
        | element_flag::size_follows_content | element_flag::min_size_from_content),
      block_(text)
{
}

void UIURLString::SetPlain(bool is_plain)
{
    block_.SetPlain(is_plain);
    RequestLayout();
}

void UIURLString::UpdatePreferredSize()
{
    const PPoint extent = text_extent(block_, height);
    set_measured_size(*this, extent.x, extent.y);
}

void UIURLString::RefreshMetrics()
{
    block_.DiscardLayout();
    UIElement::RefreshMetrics();
}

void UIURLString::Draw(PBufferWindow& buffer)
{
    block_.SetColor(widget_color(*this, is_hovered_ ? resolve_hover_color(hover_color) : color));
    block_.Draw(buffer, frame.left, frame.top + text_top(block_, height));
}

void UIURLString::MouseDown(const MouseEvent&)
{
    SetHovered(true);
    call_and_survive(*this, on_click, *this);
}

void UIURLString::MouseOver(PPoint, Hover hover, PMessage*)
{
    if (hover != Hover::moved)
        SetHovered(hover == Hover::entered);
}

void UIURLString::OnDetachedFromWindow()
{
    is_hovered_ = false;
    UIElement::OnDetachedFromWindow();
}

void UIURLString::SetHovered(bool is_hovered)
{
    if (std::exchange(is_hovered_, is_hovered) != is_hovered)
        Invalidate();
}
