#pragma once

#include <array>
#include <memory>

struct PFont;
struct PRect;

// The fonts of the piano roll's notes and keys, by their height in pixels. Each is made at its first use.
class LabelFonts {
public:
    // That of the row, up to a limit. The smallest font also serves a row that is a pixel lower: its capitals
    // fit.
    static int HeightForRow(double row_height);

    // Null for letters that are too small to be read.
    const PFont* Regular(int height) { return Get(regular_, "system", height); }
    const PFont* Bold(int height) { return Get(bold_, "systembold", height); }

private:
    static constexpr int smallest = 8;
    static constexpr int largest = 18; // larger names crowd the keys, and fit into few notes
    using ByHeight = std::array<std::shared_ptr<PFont>, largest + 1>;
    static const PFont* Get(ByHeight& fonts, const char* name, int height);

    ByHeight regular_;
    ByHeight bold_;
};

// Where a line of this font begins whose capitals are centred in the height of the box.
int label_top(const PFont& font, const PRect& box);
