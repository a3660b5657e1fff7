#pragma once

#include "framework/geometry.h"

#include <cstdint>

class TickAxis;
struct PBufferWindow;
struct ShownPhrase;

// The loudness of an audio phrase, as a bar for each column of its rectangle. Full loudness reaches the
// rectangle's top and bottom.
void draw_waveform(const PBufferWindow& buffer, const TickAxis& axis, const ShownPhrase& phrase,
    const PRect& rect, uint32_t color);
