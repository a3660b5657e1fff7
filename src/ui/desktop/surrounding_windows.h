#pragma once

#include "ui/desktop/input/input_events.h"

#include <vector>

struct _XDisplay;

// 0 for a window that is gone, or lies directly on the screen.
NativeHandle parent_window(_XDisplay* display, NativeHandle window);

// The one around it, or itself, that lies directly on the screen: a window manager's frame.
NativeHandle outermost_window(_XDisplay* display, NativeHandle window);

// Asks for these events of the window and of all around it, beside those that we get already.
void listen_around(_XDisplay* display, NativeHandle window, long event_mask);

// A property that is a list of numbers; empty when the window has none.
std::vector<unsigned long> read_numbers(_XDisplay* display, NativeHandle window, const char* property);

// The window around this one that the window manager knows. 0 when it knows none.
NativeHandle managed_window_around(_XDisplay* display, NativeHandle window);

// Whether it fills the screen because the user has maximised it, or the window around it.
bool is_maximized(_XDisplay* display, NativeHandle window);

// The topmost window on the screen that the same program has made, but this one and those that belong to it.
// 0 when there is none.
NativeHandle topmost_companion(_XDisplay* display, NativeHandle window);
