#pragma once

#include "framework/geometry.h"
#include "views/roll/roll_style.h"

#include <cstdint>
#include <string_view>

class LabelFonts;
class PitchRows;
class Scale;
struct PBufferWindow;
struct PFont;

// The keys beside the rows of a piano roll. The lower the rows, the less the keys say, so that all of it can
// be read: first the black ones lose their names, then only the octaves are named, left of the keys.
struct KeyboardColumn {
    PRect area;
    const PitchRows& rows;
    const Scale& scale;
    KeyLabels labels;
    LabelFonts& fonts;
    uint32_t octave_color; // of names that stand on the ground

    void Draw(PBufferWindow& buffer) const;

private:
    PRect KeyRect(int pitch) const;
    int FontHeight() const;
    bool ShowsName(int pitch) const;

    void DrawKey(PBufferWindow& buffer, int pitch) const;
    void DrawDegree(const PBufferWindow& buffer, int pitch, const PRect& face) const;
    void DrawNumeral(
        const PBufferWindow& buffer, std::string_view text, const PRect& box, int font_height) const;
    void DrawOctaves(const PBufferWindow& buffer) const;
    void DrawName(
        const PBufferWindow& buffer, int pitch, const PRect& box, const PFont& font, uint32_t color) const;
};
