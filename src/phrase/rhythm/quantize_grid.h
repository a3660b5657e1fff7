#pragma once

#include "phrase/notes/note_modes.h"

// The nearest point of the grid. Without a grid the position stays.
int quantize(int position, QuantizeGrid grid);

// Tuplets begin anew with each group of beats, so that their last step is a little longer or shorter.
bool is_tuplet(QuantizeGrid grid);
