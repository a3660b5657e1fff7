#include "editor/window/editor_root.h"

#include "ui/core/window/window.h"
#include "ui/paint/theme/color_ids.h"

namespace {

constexpr float grip_size = 12;

class ResizeGrip final : public UIElement {
public:
    ResizeGrip()
        : UIElement({0, 0, grip_size, grip_size}, "grip",
            element_flag::draws | element_flag::takes_presses | element_flag::wins_presses)
    {
    }

    void Draw(PBufferWindow& buffer) override { draw_resize_grip(buffer, frame.right, frame.bottom); }
    void MouseDown(const MouseEvent&) override { Window()->BeginResizeTracking(); }
};

}

EditorRoot::EditorRoot(std::unique_ptr<UIElement> content)
    : UIBackground(UIColor::window_background, LayoutKind::custom), content_(content.get())
{
    SetSizeLimits(400, unlimited_size, 100, unlimited_size);
    AddChild(std::move(content));
    grip_ = Add<ResizeGrip>();
}

void EditorRoot::ComputeNaturalSize()
{
    content_->MeasureAgain();
    preferred_width = content_->preferred_width;
    preferred_height = content_->preferred_height;
    ApplySizeRules();
}

bool EditorRoot::LayoutChildren(float width, float height)
{
    grip_->MoveTo(frame.left + width - grip_size, frame.top + height - grip_size, Redraw::no);
    content_->ResizeTo(width, height, Redraw::no);
    return content_->LayoutChildren(width, height);
}
