#pragma once

#include "ui/core/editing/text_buffer.h"

#include <functional>
#include <vector>

// Where the characters of a TextBuffer stand: in which line, and how many pixels from its start. There is
// always a line, and a position at a break belongs to the line that starts there.
class TextLines {
public:
    using Advance = std::function<float(int position)>; // the width of that character

    static constexpr float no_wrapping = 0;

    TextLines() : TextLines({}, nullptr, no_wrapping) { }

    // Wraps behind blanks, and inside words that are wider than a line.
    TextLines(std::u32string_view text, const Advance& advance, float wrap_width);

    int Count() const { return static_cast<int>(lines_.size()); }
    float Width() const { return width_; } // of the widest
    TextBuffer::Range RangeOf(int line) const; // without its line break

    int LineOf(int position) const;
    float OffsetIn(int line, int position) const; // a position outside the line counts as its nearest end

    // Lines outside the text count as the nearest one.
    int NearestPosition(int line, float offset) const; // for the caret
    int CharacterAt(int line, float offset) const;

private:
    const TextBuffer::Range& Line(int line) const;
    float Edge(int position) const { return edges_[static_cast<size_t>(position)]; }
    int LastPosition(int line) const;
    void AddLine(int start, int end);

    std::vector<float> edges_; // the width of all before each position
    std::vector<TextBuffer::Range> lines_;
    float width_ = 0;
};
