#include "editor/title_page.h"

#include "context/hosted_context.h"
#include "ui/core/elements/element.h"
#include "ui/paint/theme/color_manager.h"

#include <utility>

namespace {

constexpr const char* usual_hint = "Drop a MIDI file here";
constexpr float title_size = 48;
constexpr float line_gap = 12;
constexpr float grip_size = 16;

uint32_t color(UIColor::Id id)
{
    return UIColorManager::Instance().GetColor(id);
}

// A line of plain text in the middle of its frame.
class TextLine : public UIElement {
public:
    TextLine(const PString& text, std::shared_ptr<PFont> font, UIColor::Id color_id)
        : UIElement(element_flag::draws), text_(text), font_(std::move(font)), color_id_(color_id)
    {
        AddSizeRule(0, size_rule::pin_height);
    }

    void SetLine(const PString& text)
    {
        text_ = text;
        Invalidate();
    }

    void UpdatePreferredSize() override
    {
        preferred_width = static_cast<float>(Styled().GetSize().width);
        preferred_height = static_cast<float>(Styled().GetHeight());
        ApplySizeRules();
    }

    void Draw(PBufferWindow& buffer) override
    {
        PStyledText text = Styled();
        text.Draw(
            buffer, (frame.left + frame.right - static_cast<float>(text.GetSize().width)) / 2, frame.top);
    }

    bool is_on_highlight = false;

private:
    PStyledText Styled() const
    {
        PStyledText text(text_, font_, color(is_on_highlight ? UIColor::text_on_active : color_id_));
        text.SetPlain(true);
        return text;
    }

    PString text_;
    std::shared_ptr<PFont> font_;
    UIColor::Id color_id_;
};

// Few hosts let the user drag the edge of a plug-in's window.
class ResizeCorner : public UIElement {
public:
    ResizeCorner() : UIElement(element_flag::draws | element_flag::takes_presses)
    {
        SetSizeLimits(grip_size, grip_size, grip_size, grip_size, size_proportional, align_end);
    }

    void Draw(PBufferWindow& buffer) override { draw_resize_grip(buffer, frame.right, frame.bottom); }
    void MouseDown(const MouseEvent&) override { Window()->BeginResizeTracking(); }
};

}

// It lights up while files are dragged over it.
class TitlePage::Page : public UIElement {
public:
    explicit Page(HostedContext& context);

    void ShowHint(const PString& text) { hint_->SetLine(text); }

    void Draw(PBufferWindow& buffer) override;
    void MouseOver(PPoint, Hover hover, PMessage* drag) override;
    void Drop(PPoint, PMessage* message) override;

private:
    void AddStretch() { Add()->size_mode = 1; }

    HostedContext& context_;
    TextLine* title_;
    TextLine* hint_;
    bool is_lit_ = false;
};

TitlePage::Page::Page(HostedContext& context) : UIElement(LayoutKind::vertical), context_(context)
{
    AddFlags(element_flag::draws | element_flag::takes_hover);
    AcceptDrops(UIWindowBase::dropped_files);
    SetSizeLimits(500, 2000, 300, 1200);
    spacing = line_gap;

    AddStretch();
    title_ = Add<TextLine>(
        "Quorvane", PFontEngine::Instance().GetFont(title_size, "system", PFont::light), UIColor::text);
    hint_ = Add<TextLine>(usual_hint, nullptr, UIColor::label);
    AddStretch();
    Add<ResizeCorner>();
}

void TitlePage::Page::Draw(PBufferWindow& buffer)
{
    buffer_fill_rect(buffer, FillMode::copy,
        color(is_lit_ ? UIColor::selection_active : UIColor::window_background), frame);
}

void TitlePage::Page::MouseOver(PPoint, Hover hover, PMessage* drag)
{
    bool is_lit = hover != Hover::left && drag && AcceptsDrop(drag->what);
    if (is_lit == std::exchange(is_lit_, is_lit))
        return;
    title_->is_on_highlight = is_lit;
    hint_->is_on_highlight = is_lit;
    Invalidate();
}

void TitlePage::Page::Drop(PPoint, PMessage* message)
{
    ShowHint(
        context_.DropFile(message->FindCString("file")) ? usual_hint : "This is no MIDI file with notes.");
}

void TitlePage::BuildContent()
{
    auto page = std::make_unique<Page>(context_);
    page_ = page.get();
    Window().SetRootElement(std::move(page));
}

void TitlePage::ShowError(const PString& text)
{
    Window().QueueUICall([this, text] { page_->ShowHint(text); });
}
