#pragma once

#include "framework/geometry.h"

struct _XDisplay;

// The monitor that shows this point of the screen now, or the one nearest to it. On the user-interface
// thread.
PRect monitor_at(_XDisplay* display, PPoint on_screen);
