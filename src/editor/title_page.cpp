#include "editor/title_page.h"

#include "context/hosted_context.h"
#include "ui/paint/text/styled_text.h"
#include "ui/paint/theme/color_manager.h"

namespace {

constexpr float title_size = 48;

void draw_centred(const PBufferWindow& pixels, PStyledText& text, float top)
{
    float width = static_cast<float>(text.GetSize().width);
    text.Draw(pixels, (pixels.clip.Width() - width) / 2, top);
}

}

void TitlePage::ShowError(const PString& text)
{
    error_ = text;
    is_painted_ = false;
}

PRect TitlePage::OnFrame(PBufferWindow& pixels)
{
    if (is_painted_)
        return {};
    is_painted_ = true;
    const UIColorManager& colors = UIColorManager::Instance();
    buffer_fill_rect(pixels, FillMode::copy,
        colors.GetColor(is_under_drag_ ? UIColor::selection_active : UIColor::window_background),
        pixels.clip);

    PStyledText title("Quorvane", PFontEngine::Instance().GetFont(title_size, "system", PFont::light),
        colors.GetColor(is_under_drag_ ? UIColor::text_on_active : UIColor::text));
    PStyledText hint(error_.IsEmpty() ? "Drop a MIDI file here" : error_, nullptr,
        colors.GetColor(is_under_drag_ ? UIColor::text_on_active : UIColor::label));
    hint.SetPlain(true);
    float top = (pixels.clip.Height() - static_cast<float>(title.GetHeight())) / 2;
    draw_centred(pixels, title, top);
    draw_centred(pixels, hint, top + static_cast<float>(title.GetHeight()) * 1.25f);
    return pixels.clip;
}

void TitlePage::OnDrag(const DragEvent& event)
{
    is_under_drag_ = event.action == DragAction::over && !event.files.empty();
    is_painted_ = false;
    if (event.action != DragAction::dropped || event.files.empty())
        return;
    error_.MakeEmpty();
    if (!context_.DropFile(event.files[0]))
        error_ = "This is no MIDI file with notes.";
}
