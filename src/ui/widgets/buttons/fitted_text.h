#pragma once

#include "ui/paint/text/styled_text.h"

#include <optional>

// A label that ends in "..." where it has too little room. The full text stays, and is what gets measured.
class FittedText {
public:
    explicit FittedText(std::string_view text = {}) : full_(text) { }

    const PString& Text() const { return full_.Text(); }
    bool IsEmpty() const { return Text().View().empty(); }
    bool IsPlain() const { return is_plain_; }
    const PFont& Font() const { return *full_.Font(); }

    void SetText(std::string_view text);
    void SetFont(std::shared_ptr<PFont> font); // null is the system font
    void SetPlain(bool is_plain);
    void DiscardLayout();

    // Of the full text, in pixels.
    float Width() { return full_.Width(); }
    float Height(); // without a gap below the last line, so that labels with tags and without stand alike

    // What to draw in this room. A text with tags is never shortened: clip it.
    PStyledText& Fitted(float room, PStyledText::Cut side = PStyledText::Cut::end);

private:
    struct Shortened {
        PStyledText text;
        int room;
        PStyledText::Cut side;
    };

    bool HasTags() const;

    PStyledText full_;
    bool is_plain_ = false;
    std::optional<Shortened> shortened_;
};
