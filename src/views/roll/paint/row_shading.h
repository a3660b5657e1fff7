#pragma once

class PitchRows;
class TickAxis;
struct PBufferWindow;
struct RowShading;
struct ScaleShading;

// Shades the rows that `shading` selects, within the buffer's clip. Rows with little height aren't shaded.
// The rows of chords are painted over the rows of keys or of the scale. If `harmony` is null, only rows of
// keys are shaded.
void draw_row_shading(const PBufferWindow& buffer, const TickAxis& axis, const PitchRows& rows,
    const RowShading& shading, const ScaleShading* harmony);
