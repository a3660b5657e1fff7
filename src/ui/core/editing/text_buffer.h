#pragma once

#include "framework/string.h"

#include <string>

// A text that is being typed, with its caret and selection, without pixels. Positions count code points, and
// the caret never comes between a letter and its accents.
class TextBuffer {
public:
    enum class Lines { one, several };
    enum class Step { character, word };
    enum class Selection { drop, extend };

    struct Range {
        int start = 0;
        int end = 0;

        bool IsEmpty() const { return start == end; }
        bool operator==(const Range&) const = default;
    };

    // A longer first text raises it.
    static constexpr int usual_limit = 2046;

    // The caret starts in front of the text.
    TextBuffer(std::string_view text, Lines lines);

    const std::u32string& Characters() const { return characters_; }
    int Length() const { return static_cast<int>(characters_.size()); }
    PString Text() const { return TextOf({0, Length()}); }
    PString TextOf(Range range) const;

    // Caret and selection

    int Caret() const { return caret_; }
    Range Selected() const;
    void MoveCaret(int position, Selection selection);
    void Select(int anchor, int caret);
    void SelectAll() { Select(0, Length()); }

    // Without Selection::extend, a step by a character only goes to that end of a selection.
    void MoveLeft(Step step, Selection selection);
    void MoveRight(Step step, Selection selection);

    // The word, the blanks or the punctuation around a position.
    Range WordAt(int position) const;

    // Changing. Each replaces the selection, if there is one.

    // Bytes that aren't UTF-8 become U+FFFD and control characters are left out; in one line, breaks become
    // blanks. What doesn't fit under the limit is cut off.
    void Insert(std::string_view text);
    void DeleteLeft(Step step);
    void DeleteRight(Step step);

private:
    char32_t At(int position) const { return characters_[static_cast<size_t>(position)]; }
    int Before(int position, Step step) const;
    int After(int position, Step step) const;
    void Replace(Range range, std::u32string_view characters);

    Lines lines_;
    int limit_;
    std::u32string characters_;
    int caret_ = 0;
    int anchor_ = 0; // the other end of the selection
};
