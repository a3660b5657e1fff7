#pragma once

#include "ui/paint/pixel_buffer.h"

// The parts of the sheet. Each paints a stretch of it, 1000 pixels wide; half of it dark, half light.
constexpr int sheet_width = 1000;

void paint_icons(const PBufferWindow& view);
void paint_shapes(const PBufferWindow& view);
void paint_themes(const PBufferWindow& view);
void paint_text(const PBufferWindow& view);
