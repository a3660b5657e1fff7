#pragma once

#include "ui/paint/pixel_buffer.h"

struct _XDisplay;

// The pointer with a picture of what is dragged, which hangs on it at the hot point: the picture is a little
// transparent and has round corners. A resource of X, 0 on failure; it ends with the connection.
unsigned long make_drag_cursor(_XDisplay* display, const PBufferWindow& image, int hot_x, int hot_y);
