#pragma once

#include "phrase/notes/note_modes.h"

// Returns the nearest point of the grid. If there is no grid, returns the position unchanged. On a grid of
// tuplets, the result can lie up to 4 ticks before a beat instead of on the beat.
int quantize(int position, QuantizeGrid grid);

// Whether the grid has tuplets. Their steps begin again with each group of beats, up to 4 ticks after the end
// of the last step.
bool is_tuplet(QuantizeGrid grid);
