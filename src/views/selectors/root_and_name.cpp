#include "views/selectors/root_and_name.h"

#include "ui/core/input/cursors.h"
#include "ui/paint/pixel_buffer.h"
#include "ui/widgets/texts/text_placing.h"
#include "ui/widgets/widget_helpers.h"

#include <optional>
#include <utility>

namespace {

// Its beginning and "...", or the dots alone. Nothing when not even they have room.
std::optional<PStyledText> shortened(const PStyledText& label, int width)
{
    std::optional<PStyledText> text(std::in_place, label.Text(), label.Font());
    text->SetPlain(true);
    text->Ellipsize(width);
    if (text->GetSize().width > width)
        text->SetText("...");
    if (text->GetSize().width > width)
        text.reset();
    return text;
}

}

UIRootAndName::UIRootAndName(const char* font_role)
    : UIElement(element_flag::draws | element_flag::takes_hover | element_flag::takes_presses
            | element_flag::has_help,
        size_exact),
      font_role_(font_role)
{
    root_.SetPlain(true);
    name_.SetPlain(true);
    ChooseFont();
}

void UIRootAndName::ChooseFont()
{
    PFontEngine& fonts = PFontEngine::Instance();
    const std::shared_ptr<PFont> font = fonts.GetFont(fonts.GetRowFont()->size, font_role_);
    root_.SetFont(font);
    name_.SetFont(font);
    space_width_ = static_cast<float>(fonts.MeasureText(" ", *font).width);
}

void UIRootAndName::SetLabels(const PString& root, const PString& name)
{
    if (root == root_.Text() && name == name_.Text())
        return;
    root_.SetText(root);
    name_.SetText(name);
    MeasureLabels();
    Invalidate();
    if (Parent() && Parent()->IsContainer())
        RequestLayout();
}

void UIRootAndName::MeasureLabels()
{
    root_width_ = static_cast<float>(root_.GetSize().width);
    name_width_ = static_cast<float>(name_.GetSize().width);
    UpdatePreferredSize();
}

void UIRootAndName::UpdatePreferredSize()
{
    const float width = root_width_ + space_width_ + name_width_;
    set_measured_size(*this, width, PFontEngine::Instance().GetLineHeight());
}

void UIRootAndName::RefreshMetrics()
{
    ChooseFont();
    UpdateLabels(); // the user may prefer another spelling
    MeasureLabels();
    UIElement::RefreshMetrics();
}

PRect UIRootAndName::RootArea() const
{
    return {frame.left, frame.top, std::min(frame.left + root_width_, frame.right), frame.bottom};
}

PRect UIRootAndName::NameArea() const
{
    const float left = std::min(frame.left + root_width_ + space_width_, frame.right);
    return {left, frame.top, std::min(left + name_width_, frame.right), frame.bottom};
}

bool UIRootAndName::HasInkAt(PPoint at) const
{
    return at.x < frame.right - padding.right;
}

UIRootAndName::Label UIRootAndName::LabelAt(PPoint at) const
{
    return RootArea().Contains(at) ? Label::root : NameArea().Contains(at) ? Label::name : Label::none;
}

// Nothing is cut off without a sign of it: "A♭" would read as "A", and "Major 7th" as "Major".
void UIRootAndName::Draw(PBufferWindow& buffer)
{
    const PClipGuard clip(buffer, frame);
    if (!clip.HasArea() || RootArea().Width() < root_width_)
        return;
    auto draw = [&](PStyledText& text, Label label, const PRect& area) {
        const bool is_lit = hovered_ == label && IsEnabled();
        text.SetColor(widget_color(*this, is_lit ? UIColor::selection_active : UIColor::button_text));
        text.Draw(buffer, area.left, area.top + top_on_baseline(text));
    };
    draw(root_, Label::root, RootArea());
    if (const float room = NameArea().Width(); room >= name_width_) {
        draw(name_, Label::name, NameArea());
    } else if (std::optional<PStyledText> beginning = shortened(name_, static_cast<int>(room))) {
        draw(*beginning, Label::name, NameArea());
    }
}

void UIRootAndName::MouseOver(PPoint at, Hover hover, PMessage* drag)
{
    SetHovered(hover == Hover::left ? Label::none : LabelAt(at));
    if (hover == Hover::left && !drag)
        ui_set_cursor(CursorKind::arrow, Window());
}

void UIRootAndName::SetHovered(Label label)
{
    if (std::exchange(hovered_, label) != label)
        Invalidate();
}

void UIRootAndName::MouseDown(const MouseEvent& press)
{
    const Label label = LabelAt(press.at);
    if (label == Label::root)
        popup_.Open(BuildRootPopup(), RootArea());
    else if (label == Label::name)
        popup_.Open(BuildNamePopup(), NameArea());
}

void UIRootAndName::MouseWheel(const WheelEvent& wheel)
{
    if (LabelAt(wheel.at) == Label::root)
        StepRoot(wheel.delta < 0 ? -1 : 1);
    else
        SwapMajorAndMinor();
}

PString UIRootAndName::PartnerName(const PString& name)
{
    if (name.Contains("Major"))
        return name.Replace("Major", "Minor");
    return name.Contains("Minor") ? name.Replace("Minor", "Major") : PString();
}

void UIRootAndName::Notify(Notice notice)
{
    if (notice == Notice::hidden)
        popup_.Close();
}

void UIRootAndName::OnDetachedFromWindow()
{
    popup_.Close();
    hovered_ = Label::none;
    UIElement::OnDetachedFromWindow();
}
