#include "ui/controls/builders/typed_choice.h"

#include "ui/widgets/texts/string.h"

bool stack_caption(ChoiceForms& choice, UIString& caption, bool is_stacked)
{
    const LayoutKind kind = is_stacked ? LayoutKind::vertical : LayoutKind::horizontal;
    if (choice.layout_kind == kind)
        return false;
    choice.SetLayoutKind(kind);
    caption.cross_align = is_stacked ? align_start : align_center;
    return true;
}
