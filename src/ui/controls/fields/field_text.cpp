#include "ui/controls/fields/field_text.h"

#include "ui/core/input/cursors.h"
#include "ui/widgets/texts/text_placing.h"
#include "ui/widgets/widget_helpers.h"

#include <utility>

namespace {

std::shared_ptr<PFont> current_font(FieldText::Font font)
{
    PFontEngine& fonts = PFontEngine::Instance();
    return font == FieldText::Font::row ? fonts.GetRowFont() : fonts.GetSystemFont();
}

} // namespace

FieldText::FieldText(std::string_view text, Font font) : text_(text, current_font(font)), font_(font) { }

bool FieldText::SetText(std::string_view text)
{
    if (Text() == text)
        return false;
    text_.SetText(text);
    return true;
}

PTextSize FieldText::SizeOf(std::string_view other_text) const
{
    return PStyledText(other_text, text_.Font()).GetSize();
}

void FieldText::FollowPointer(
    UIElement& owner, const PRect& hit_rect, PPoint at, Hover hover, const PMessage* drag)
{
    if (hover == Hover::left && !drag)
        ui_set_cursor(CursorKind::arrow, owner.Window());
    const bool is_hovered = hover != Hover::left && hit_rect.Contains(at);
    if (std::exchange(is_hovered_, is_hovered) != is_hovered)
        owner.Invalidate();
}

void FieldText::Draw(PBufferWindow& buffer, PPoint top_left, Look look)
{
    constexpr uint32_t disabled_alpha = 0x80;
    const uint32_t color = theme_color(is_hovered_ ? UIColor::selection_active : UIColor::button_text);
    text_.SetColor(look == Look::disabled ? with_alpha(color, disabled_alpha) : color);
    text_.Draw(buffer, top_left.x, top_left.y + (font_ == Font::row ? top_on_baseline(text_) : 0));
}

void FieldText::RefreshMetrics()
{
    text_.SetFont(current_font(font_));
    text_.DiscardLayout();
}
