#pragma once

#include "ui/core/layers/layer.h"

#include <memory>

class UIWindowBase;

// Texts that appear above a window and ask for no answer. They may have tags: pass names of the user's
// through escape_markup().

// A speech bubble whose tail ends at the point. Any press closes it. Without a colour it has that of the
// help.
LayerId show_bubble_layer(
    UIWindowBase& window, TailSide tail, const PString& text, PPoint tip, uint32_t fill = 0);

struct TickOptions {
    bool has_icon = true;
    bool closes_itself = true;
    int64_t display_us = 0; // 0 = long enough to read it
};

// A blue bubble with a check mark, above the point: something has been done.
LayerId show_tick_bubble(
    UIWindowBase& window, const PString& text, PPoint tip, const TickOptions& options = {});

// Replaces the text of one of these two bubbles, which goes on pointing at the same place.
void set_message_text(UIWindowBase& window, LayerId bubble, const PString& text);

struct MessageLook {
    uint32_t fill;
    float radius = 0; // 0 = by the text size, as the padding
    float padding = 0;
    uint32_t text_color = 0xFFFFFFFF;
};

namespace message_look {

constexpr MessageLook error = {.fill = 0xFFED4B4B, .radius = 8, .padding = 10, .text_color = 0xFF000000};
constexpr MessageLook hint = {.fill = 0xFF0070D3};

}

// Large words in the middle of the window, which fade in, stay for some seconds and fade out. The pointer
// goes through them. They take the place of the `replaced` ones without fading in again. A long text gets
// smaller letters, so as to leave half of the window's height in sight.
LayerId show_message_bubble(
    UIWindowBase& window, const PString& text, const MessageLook& look, LayerId replaced = LayerId::none);

// The same in two steps, for words in other fonts: add UIStrings to the panel. They are wrapped to the
// window.
std::unique_ptr<UIElement> make_message_panel(const MessageLook& look);
LayerId show_message_panel(
    UIWindowBase& window, std::unique_ptr<UIElement> panel, LayerId replaced = LayerId::none);
