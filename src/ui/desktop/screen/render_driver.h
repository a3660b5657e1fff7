#pragma once

#include "framework/string.h"

#include <string>
#include <vector>

// SDL's ways of bringing pixels to the screen. Windows need none of them; users choose one where the plain
// way is slow or faulty. All may be called from any thread.

// In SDL's order.
std::vector<std::string> ui_render_driver_names();

// A line for each with what it can do, for the user's report of a fault.
PString ui_render_driver_report();

// The setting "sdl_render_driver": the driver for windows that open from now on. With an empty name, an
// unknown one or a driver that fails they do without.
void ui_set_render_driver(const std::string& name);
std::string ui_wanted_render_driver();
