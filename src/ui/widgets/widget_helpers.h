#pragma once

// What all widgets do in the same way: calling their owner, colours, measuring, icons.

#include "framework/color.h"
#include "ui/core/elements/element.h"
#include "ui/paint/theme/color_ids.h"

#include <utility>

// Calls a widget's callback, unless it is empty. The callback may replace itself or delete the widget: then
// the answer is false, and the caller must not touch the widget again.
template <typename Callback, typename... Arguments>
bool call_and_survive(UIElement& widget, const Callback& callback, Arguments&&... arguments)
{
    if (!callback)
        return true;
    const ElementInUse in_use(widget);
    const Callback copy = callback;
    copy(std::forward<Arguments>(arguments)...);
    return !in_use.WasDeleted();
}

// For what lies in something that scrolls: the wheel goes on to the parent from each element that has no use
// for it.
void pass_wheel_upwards(UIElement& element);

// Colours

// Like theme_color, for a radius, a width or a kind of shading. Never negative, whatever a theme file says.
int theme_number(uint32_t id);

bool is_light_color(uint32_t color);

// Chooses between the twins of a fixed colour, by the brightness of the window's background.
uint32_t color_for_theme(uint32_t on_dark, uint32_t on_light);

// A colour, not an id, as the widget's window shows it on what is disabled.
uint32_t dimmed_color(const UIElement& widget, uint32_t color);

// The colour of an id, dimmed while the widget is disabled.
uint32_t widget_color(const UIElement& widget, uint32_t id);

// Measuring

// Ends an UpdatePreferredSize: makes this the preferred size, copies it into the limits that the widget's
// flags take from the content, and applies the size rules.
void set_measured_size(UIElement& widget, float width, float height);

// The height of a row that holds a text of this height, which starts at the font's centring offset. Null is
// the system font.
float text_row_height(const PFont* font, float text_height);

// Where something starts that is centred in this room, in whole pixels.
float centred_in(float room, float size);

// Painting

// Blends a picture with its top left corner at this point. Null draws nothing.
void draw_picture(const PBufferWindow& buffer, const PBufferWindow* picture, PPoint at, int alpha = 255);

// One of our icons in a colour or an id, whose alpha counts: a dimmed colour gives a dimmed icon.
void draw_icon(const PBufferWindow& buffer, uint32_t code, uint32_t color, float size, PPoint at);
