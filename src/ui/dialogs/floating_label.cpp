#include "ui/dialogs/floating_label.h"

#include "ui/dialogs/dialog_parts.h"
#include "ui/widgets/panels/rounded_background.h"

UIFloatingLabel::UIFloatingLabel(
    UIWindowBase& window, const PString& text, uint32_t color, std::shared_ptr<PFont> font, PPoint at)
    : window_(window), at_(at)
{
    auto panel = std::make_unique<UIRoundedBackground>(color);
    panel->body.radius = 4;
    panel->body.edge = RoundedBody::Edge::bevel;
    panel->layout_kind = LayoutKind::vertical;
    panel->padding = {4, 4, 6, 4};
    panel_ = panel.get();
    label_ = panel->Add<UIString>(text, std::move(font), 0xFF000000);
    fit_to_content(*panel, room_for_bubbles(window));
    layer_ = window.AddLayer(std::move(panel), {.flags = layer_kind::message, .at = at});
}

UIFloatingLabel::~UIFloatingLabel()
{
    window_.RemoveLayer(layer_);
}

void UIFloatingLabel::SetText(const PString& text, uint32_t color)
{
    if (!window_.GetLayer(layer_))
        return;
    panel_->Invalidate();
    label_->SetText(text);
    if (color != 0)
        panel_->body.color = color;
    fit_to_content(*panel_, room_for_bubbles(window_));
    MoveTo(at_);
}

void UIFloatingLabel::MoveTo(PPoint at)
{
    if (!window_.GetLayer(layer_))
        return;
    at_ = at;
    const PPoint corner = corner_inside(*panel_, at, window_.GetPixelBounds());
    window_.MoveLayer(layer_, corner.x, corner.y);
}
