#pragma once

#include <cstdint>

struct PPixelArea;
struct _XDisplay;

// For drawing with X itself. The usual windows of a screen may have 16, 24 or 30 bits for each pixel.

// The value of such a pixel; alpha counts for nothing.
unsigned long screen_color(_XDisplay* display, uint32_t color);

// Copies pixels to this place of such a window, or of a pixmap for one.
void put_pixels(_XDisplay* display, unsigned long target, const PPixelArea& pixels, int left, int top);
