#pragma once

#include "framework/geometry.h"

// The monitor that shows this point of the screen, or the one nearest to it. On the user-interface thread.
PRect monitor_at(PPoint on_screen);
