#pragma once

class TickAxis;
struct PBufferWindow;

// The lines that are drawn for a grid at a zoom.
struct GridStep {
    double ticks = 0; // from one to the next; 0 = there are none
    int lines_per_beat = 1;

    bool operator==(const GridStep&) const = default;
};

// A grid whose lines would lie less than 8 pixels apart is coarsened.
GridStep grid_step(int grid_ticks, double zoom);

// Over the whole height of the clip.
void draw_grid_lines(const PBufferWindow& buffer, const TickAxis& axis, int grid_ticks);
