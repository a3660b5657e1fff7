#include "ui/widgets/scrolling/scroll_axis.h"

#include "ui/core/elements/element.h"

#include <algorithm>

scroll_axis scroll_axis::OfContent(const UIElement& element, Direction direction)
{
    const ui_scroll_info none;
    const ui_scroll_info& info = element.SourceScrollInfo() ? *element.SourceScrollInfo() : none;
    const PRect content = info.content.IsValid() ? info.content : PRect(0, 0, 0, 0);
    if (direction == Direction::horizontal) {
        const float view = (element.frame.Width() - info.margins.Horizontal()) / info.scale_x;
        return {content.left, content.Width(), std::max(view, 0.0f), info.offset.x};
    }
    const float view = (element.frame.Height() - info.margins.Vertical()) / info.scale_y;
    return {content.top, content.Height(), std::max(view, 0.0f), info.offset.y};
}

scroll_axis scroll_axis::OfFrame(const UIElement& element, Direction direction)
{
    const ui_scroll_info* info = element.ScrollInfo();
    if (!info || !info->content.IsValid())
        return {};
    if (direction == Direction::horizontal)
        return {0, element.frame.Width(), info->content.Width(), info->offset.x};
    return {0, element.frame.Height(), info->content.Height(), info->offset.y};
}

double scroll_axis::LastOffset() const
{
    return Fits() ? start : start + length - visible;
}

double scroll_axis::Clamped(double some_offset) const
{
    return std::max(start, std::min(some_offset, LastOffset()));
}

double scroll_axis::Position() const
{
    return Fits() ? 0 : (Clamped(offset) - start) / (length - visible);
}

double scroll_axis::Proportion() const
{
    return Fits() ? 1 : visible / length;
}

double scroll_axis::OffsetAt(double position) const
{
    return Clamped(start + (length - visible) * position);
}

scroll_axis::Step scroll_axis::StepBy(double distance) const
{
    const double wanted = Clamped(offset) + distance;
    const double reached = Clamped(wanted);
    return {reached, reached != wanted};
}
