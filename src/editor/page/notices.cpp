#include "editor/page/notices.h"

#include "editor/page/icon_button.h"
#include "ui/dialogs/bubbles.h"

void Notices::Show(ContextViews::Notice kind, const PString& plain_text)
{
    using enum ContextViews::Notice;
    constexpr int64_t tick_us = 1'000'000;

    const PString text = escape_markup(plain_text);
    window_.RemoveLayer(tick_);
    if (kind == saved && save_button) {
        window_.RemoveLayer(message_);
        tick_ = show_tick_bubble(window_, text, save_button->TopCenter(), {.display_us = tick_us});
    } else {
        const MessageLook& look = kind == error ? message_look::error : message_look::hint;
        message_ = show_message_bubble(window_, text, look, message_);
    }
}
