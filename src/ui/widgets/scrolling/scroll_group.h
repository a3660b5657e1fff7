#pragma once

#include "ui/widgets/scrolling/scrollbar.h"

#include <array>

// A set of the switches below.
using ScrollGroupFlags = uint32_t;

namespace scroll_group_flag {

constexpr ScrollGroupFlags none = 0;

// For content that knows nothing of scrolling: it keeps its natural size and is moved behind the viewport.
constexpr ScrollGroupFlags frame_mode = 0x1;
constexpr ScrollGroupFlags content_fills_width = 0x80; // in frame mode, without a horizontal bar

// An edge of one pixel. It takes its room on all sides, also where it isn't seen.
constexpr ScrollGroupFlags edge_but_right = 0x2;
constexpr ScrollGroupFlags edge_but_bottom = 0x4;
constexpr ScrollGroupFlags edge_left_and_top = 0x8;
constexpr ScrollGroupFlags edge_all_around = 0x10;
constexpr ScrollGroupFlags edge_at_bottom = 0x20;

constexpr ScrollGroupFlags room_for_grip = 0x40; // the bars leave the lower right corner free
constexpr ScrollGroupFlags takes_wheel = 0x100; // for the vertical bar

} // namespace scroll_group_flag

enum class HorizontalBar { none, top, bottom };
enum class VerticalBar { none, left, right };

// Shows one element through a viewport, with up to two scroll bars and an edge around it all:
//
//     panel.Add<UIScrollGroup>(scroll_group_flag::edge_all_around, "presets", HorizontalBar::none,
//         VerticalBar::right, std::move(list));
class UIScrollGroup : public UIElement {
public:
    // The content may be null.
    UIScrollGroup(ScrollGroupFlags flags, std::string_view name, HorizontalBar horizontal,
        VerticalBar vertical, std::unique_ptr<UIElement> content);

    // For content that is somebody else's child. The group still places it.
    UIScrollGroup(ScrollGroupFlags flags, std::string_view name, HorizontalBar horizontal,
        VerticalBar vertical, UIElement& content);

    uint32_t corner_color = 0; // of the square between two bars, and of the strip; 0 paints neither

    // Room at the left end of a bottom bar, in which the group places and draws these elements.
    float strip_width = 0;
    std::array<WeakElement<>, 3> strip_elements;

    // Draws a grip into the square between two bars, and lets a press on the group resize the window.
    void SetResizeGrip(bool has_grip);

    // Both bars always exist; one that wasn't asked for is hidden.
    UIScrollbar* GetScrollbar(UIScrollbar::Direction direction) const;
    UIElement* Content() const { return content_.Get(); }

    // The viewport: the frame without edge and bars.
    PRect GetContentRect() const { return ViewportIn(frame); }

    void LayOutParts(const PRect& area);

    // In frame mode: moves the content to where its offsets say. The bars call it.
    void FollowOffsets();

    void Draw(PBufferWindow& buffer) override;
    PRect ViewportOf(const UIElement& child) const override;
    void MouseDown(const MouseEvent& event) override;
    void MouseWheel(const WheelEvent& wheel) override;
    bool LayoutChildren(float width, float height) override;
    void ComputeNaturalSize() override;

private:
    UIScrollGroup(ScrollGroupFlags flags, std::string_view name, HorizontalBar horizontal,
        VerticalBar vertical, UIElement* content);

    bool Has(ScrollGroupFlags flag) const { return (group_flags_ & flag) != 0; }
    bool MovesContent() const;
    float EdgeWidth() const { return edge_ ? 1 : 0; }
    Insets BarRoom() const;
    PRect ViewportIn(const PRect& area) const;

    void AttachBars();
    void PlaceContent(const PRect& viewport);
    void PlaceMovingContent(const PRect& viewport);
    void ResizeContent(float width, float height);
    void PlaceBars(const PRect& inner, const PRect& viewport);
    void PlaceStrip(float left, float top);
    void MeasureContent();
    void DrawCorner(PBufferWindow& buffer, uint32_t color) const;
    void DrawStrip(PBufferWindow& buffer, uint32_t color) const;

    ScrollGroupFlags group_flags_;
    HorizontalBar horizontal_;
    VerticalBar vertical_;
    WeakElement<> content_;
    UIElement* edge_ = nullptr;
    UIScrollbar* horizontal_bar_ = nullptr;
    UIScrollbar* vertical_bar_ = nullptr;
    bool has_grip_ = false;
};
