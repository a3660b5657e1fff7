#pragma once

#include "ui/paint/pixel_buffer.h"

// One of our drawings as a picture `size` pixels high and wide, in one opaque colour, which may be an id of
// the colour manager. `code` is a four-character code: icon_names.h lists them; an unknown one gives null.
// A size below 1 is the height of a line of text. Each picture is drawn once, and stays where it is as long
// as the process. Any thread may ask.
const PBufferWindow* get_svg_icon(uint32_t code, uint32_t color, int size = 0);
