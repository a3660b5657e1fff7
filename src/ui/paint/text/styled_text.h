#pragma once

#include "framework/geometry.h"
#include "framework/string.h"
#include "ui/paint/text/font_engine.h"
#include "ui/paint/text/markup.h"

#include <array>
#include <vector>

// What can stand in a text: an element of the interface. Drawing the text moves it to its place.
class TextEmbeddable {
public:
    virtual PRect Frame() const = 0;
    virtual void MoveTo(float x, float y) = 0;

protected:
    ~TextEmbeddable() = default;
};

// The text of a label, a button or a message, with a font and a colour. A text that holds "[" and "]" may
// have tags: see markup.h. It is laid out when somebody asks for its size or draws it, and belongs to one
// thread at a time.
class PStyledText {
public:
    // No font is the system font.
    explicit PStyledText(
        std::string_view text = {}, std::shared_ptr<PFont> font = nullptr, uint32_t color = 0xFF000000);

    const PString& Text() const { return text_; }
    void SetText(std::string_view text);

    const std::shared_ptr<PFont>& Font() const { return font_; }
    void SetFont(std::shared_ptr<PFont> font);

    // Of what no tag colours.
    void SetColor(uint32_t color) { color_ = color; }

    // Lines are broken at spaces to fit this width; 0 = not at all.
    void SetWrapWidth(int width);

    // For names of the user's: brackets are text.
    void SetPlain(bool is_plain);

    // Make something known to the text, for a tag with the number that they return: "[0x%x]" shows the image,
    // "[ui%x]" puts the element on the line, "[uc%x]" centres it there. Both must outlive the text.
    int AddImage(const PBufferWindow& image);
    int AddElement(TextEmbeddable& element);

    // Sizes, in pixels

    // Width and height are swapped for a font that is turned by 90 or 270 degrees.
    PTextSize GetSize();
    PTextSize GetUnrotatedSize();
    int GetHeight() { return GetUnrotatedSize().height; }
    float Width() { return static_cast<float>(GetSize().width); } // as layouts count

    // For the next drawing to look up the colours of the theme again.
    void DiscardLayout() { is_laid_out_ = false; }

    // The first line begins at this point, cut to whole pixels.
    void Draw(const PBufferWindow& destination, float x, float y);

    // Making it fit

    // Gives the block the largest font, up to 200 points, or the first that is small enough, down to 4.
    std::shared_ptr<PFont> FitFontToBox(float max_width, float max_height);

    enum class Cut { end, start };

    // Replaces the end, or the start, by "..." when the text is wider. For plain text: tags count as letters.
    void Ellipsize(int max_width, Cut side = Cut::end);

private:
    // What stands in a line, with its place in the block.
    struct Run {
        parse_info_styled::Kind kind;
        int text_start;
        int text_length;
        uint32_t number; // of a tab stop; the code of an icon
        uint32_t color; // 0 = the block's
        bool starts_line;
        std::shared_ptr<PFont> font;
        const PBufferWindow* image = nullptr;
        TextEmbeddable* element = nullptr;

        // What it needs, in pixels: above the baseline, below it, and up to the next line.
        int width = 0;
        int space; // behind it
        int ascent;
        int descent;
        int gap;

        int x = 0;
        int top = 0;
    };
    using TabStops = std::array<int, 10>;

    bool UsesMarkup() const { return (held_markup_ && !is_plain_) || wrap_width_ > 0; }
    std::string_view TextOf(const Run& run) const
    {
        return text_.View().substr(run.text_start, run.text_length);
    }
    uint32_t ColorOf(const Run& run) const { return run.color ? run.color : color_; }

    void Layout();
    void LayoutPlain();
    void LayoutMarkup();
    std::shared_ptr<PFont> FontOf(const parse_info_styled& parsed) const;
    Run MakeRun(const parse_info_styled& parsed, const std::shared_ptr<PFont>& font) const;
    size_t PlaceLine(size_t first, TabStops& tab_stops);
    void DrawPlain(const PBufferWindow& destination, int x, int y) const;
    void DrawMarkup(const PBufferWindow& destination, float x, float y);
    void DrawRun(const Run& run, const PBufferWindow& destination, int x, int y) const;

    PString text_;
    std::shared_ptr<PFont> font_;
    uint32_t color_;
    int wrap_width_ = 0;
    bool is_plain_ = false;
    bool held_markup_ = false; // stays: a block keeps its way of laying out lines
    std::vector<const PBufferWindow*> images_;
    std::vector<TextEmbeddable*> elements_;

    bool is_laid_out_ = false;
    PTextSize size_;
    std::vector<Run> runs_; // none without markup
};
