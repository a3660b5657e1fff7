#pragma once

#include <array>
#include <memory>

struct PFont;
struct PRect;

// The fonts of the piano roll's notes and keys, by the height of the rows. Each is made at its first use.
class LabelFonts {
public:
    // Null where the rows are too low for letters.
    const PFont* ForNotes(double row_height) { return Get(regular_, "system", row_height); }
    const PFont* ForKeys(double row_height) { return Get(bold_, "systembold", row_height); }

private:
    using ByHeight = std::array<std::shared_ptr<PFont>, 24>;
    static const PFont* Get(ByHeight& fonts, const char* name, double row_height);

    ByHeight regular_;
    ByHeight bold_;
};

// Where a line of this font begins that is centred in the height of the box.
int label_top(const PFont& font, const PRect& box);
