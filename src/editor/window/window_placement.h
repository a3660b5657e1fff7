#pragma once

#include "framework/geometry.h"
#include "ui/desktop/input/input_events.h"

#include <optional>

// Where the editor's window goes on a display of this size: where it was last time, as far as that can be
// seen and worked with, else into the middle.
PRect initial_window_frame(std::optional<PRect> saved, WindowSize display);

// Between these the plug-in's window opens.
constexpr WindowSize smallest_editor = {500, 300};
constexpr WindowSize largest_editor = {2000, 1200};
WindowSize within_editor_limits(WindowSize size);

// Whether a size can be the user's. Some hosts open the editor in a window that isn't set up yet.
bool is_usable_editor_size(WindowSize size);

// What is added to the text size at the very first start, in points.
int first_font_size_delta(int display_width);
