#pragma once

#include "framework/string.h"

#include <compare>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

struct FT_FaceRec_;
struct FT_LibraryRec_;

// How large a face is set.
struct FontSize {
    float size = 0; // in points, which are pixels; below 0: pixels from the highest to the lowest letter
    float width = 0; // of the letters, in the same unit; 0 = as wide as the size gives

    auto operator<=>(const FontSize&) const = default;
};

// In whole pixels.
struct FontMetrics {
    int ascent = 0; // above the baseline
    int descent = 0; // below it
    int gap = 0; // between two lines, at least 2
    int text_height = 0; // from one baseline to the next, as the face wants it
};

// A drawn character. All of it is in pixels.
struct Glyph {
    int advance = 0; // to the next character
    int left = 0; // from the pen to the bitmap
    int top = 0; // from the baseline up to the bitmap's upper edge
    int width = 0;
    int height = 0;
    std::vector<uint8_t> coverage; // row after row without gaps
};

// An open font file. Used by one thread at a time; each has the font library for itself, so that the last who
// needs a face may close it whatever other faces are doing.
class FontFace {
public:
    // The bytes must stay in memory. Null when they are no font.
    static std::shared_ptr<FontFace> FromBytes(std::span<const uint8_t> font);
    static std::shared_ptr<FontFace> FromFile(const PString& path);

    PString Family() const;
    int StyleFlags() const; // see PFont

    FontMetrics Metrics(FontSize size);

    // 0 = the face lacks the character: glyph 0 is the box that says so.
    uint32_t GlyphIndex(char32_t character) const;

    // A glyph that can't be loaded is empty.
    int MeasureGlyph(FontSize size, uint32_t index);
    Glyph DrawGlyph(FontSize size, uint32_t index, float added_weight = 0); // pixels added to every stroke

private:
    struct LibraryCloser {
        void operator()(FT_LibraryRec_* library) const;
    };

    bool Open(std::span<const uint8_t> font);
    void SetSize(FontSize size);
    bool Load(FontSize size, uint32_t index);

    std::vector<uint8_t> file_;
    std::unique_ptr<FT_LibraryRec_, LibraryCloser> library_; // owns the face
    FT_FaceRec_* face_ = nullptr;
    FontSize size_;
};
