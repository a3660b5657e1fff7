#pragma once

class PitchRows;
class TickAxis;
struct PBufferWindow;
struct RowShading;
struct ScaleShading;

// Paints the rows that stand out from the ground, within the clip: those of keys or of the scale, and above
// them those of each chord. `harmony` may be null.
void draw_row_shading(const PBufferWindow& buffer, const TickAxis& axis, const PitchRows& rows,
    const RowShading& shading, const ScaleShading* harmony);
