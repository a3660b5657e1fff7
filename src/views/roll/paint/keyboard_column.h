#pragma once

#include "framework/geometry.h"
#include "music/pitch_class.h"
#include "views/roll/roll_style.h"

class LabelFonts;
class PitchRows;
class Scale;
struct PBufferWindow;
struct PFont;

constexpr bool is_black_key(int pitch)
{
    constexpr int black_keys = 0b0101'0010'1010;
    return black_keys & pitch_class_bit(pitch);
}

// The keys beside the rows of a piano roll.
struct KeyboardColumn {
    PRect area;
    const PitchRows& rows;
    const Scale& scale;
    KeyLabels labels;
    LabelFonts& fonts;

    void Draw(PBufferWindow& buffer) const;

private:
    void DrawKey(PBufferWindow& buffer, int pitch, const PRect& key) const;
    void DrawDegree(const PBufferWindow& buffer, int pitch, const PRect& key, const PFont& font) const;
    void DrawName(const PBufferWindow& buffer, int pitch, const PRect& key, const PFont& font) const;
};
