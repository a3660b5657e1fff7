#pragma once

#include <optional>

// Lower notes have no row.
constexpr int lowest_shown_pitch = -12;

// Both ends belong to it.
struct PitchRange {
    int lowest = 0;
    int highest = 0;

    int Count() const { return highest - lowest + 1; }
    bool operator==(const PitchRange&) const = default;
};

// The range around both; either may be missing.
std::optional<PitchRange> joined(std::optional<PitchRange> a, std::optional<PitchRange> b);

// Where pitches lie on the screen: a row for each, the lowest at the bottom. The rows fit themselves around
// the notes until the user scrolls or zooms them; then they stay as they were put.
class PitchRows {
public:
    // How the rows are fitted. Changes count from the next Fit on.
    int spare_rows = 0; // below the lowest note, and above the highest
    int minimum_rows = 12;
    int smallest_height = 3; // only for zooming: fitted rows may be lower
    int largest_height = 16;
    bool is_centred = false; // to the pixel

    // The rows fill the pixels from `top` up to, but without, `bottom`.
    void Place(float top, float bottom);

    // Shows these notes within so many pixels, unless the user has put the rows elsewhere.
    void Fit(std::optional<PitchRange> notes, float room);

    // The same for the notes of the last Fit, with rows as high as this or the next possible height below.
    void FitWithHeight(double wanted_height, float room);

    // What the user does

    bool Scroll(int pixels); // a positive distance brings higher notes. False when nothing moved
    void Zoom(int steps); // around the middle; positive steps make the rows higher
    void Release() { is_fixed_ = false; } // the next Fit counts again

    // Asking

    double Height() const { return height_; } // whole pixels; or 0.5, 0.25 or 0.2
    float PaintedHeight() const; // at least a pixel
    PitchRange Shown() const { return shown_; } // from the lowest whole row on

    float TopOf(int pitch) const;
    int PitchAt(float y) const; // of the row that paints this pixel, also beyond the place
    PitchRange Between(float top, float bottom) const; // all that paint any of these pixels

private:
    double ScrollPosition() const;
    bool ScrollTo(double position);

    float top_ = 0;
    float bottom_ = 0;
    PitchRange wanted_ = {48, 60}; // the notes with their spare rows
    PitchRange shown_ = {48, 60};
    double height_ = 1;
    int offset_ = 0; // pixels between the lowest whole row and the bottom
    bool is_fixed_ = false;
};
