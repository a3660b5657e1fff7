#pragma once

#include "ui/paint/text/font_face.h"

#include <array>
#include <unordered_map>

// Where characters are looked for, one after the other. Each may be null.
struct GlyphSources {
    std::shared_ptr<FontFace> face;
    std::shared_ptr<FontFace> symbols;
    std::shared_ptr<FontFace> standard; // has the box for characters that nobody has
};

// The characters of one face at one size. Each is measured once and drawn once, and then kept.
class PSmallBitmapCache {
public:
    PSmallBitmapCache(const GlyphSources& sources, FontSize size);

    const FontMetrics& Metrics() const { return metrics_; }

    int GetAdvance(char32_t character)
    {
        Entry& entry = EntryOf(character);
        return entry.state == Entry::unknown ? Measure(character, entry) : entry.glyph.advance;
    }

    const Glyph& GetGlyph(char32_t character)
    {
        Entry& entry = EntryOf(character);
        return entry.state == Entry::drawn ? entry.glyph : Draw(character, entry);
    }

private:
    struct Entry {
        enum { unknown, measured, drawn } state = unknown;
        Glyph glyph;
    };

    // The glyph that stands for a character, the same for measuring and drawing.
    struct Source {
        FontFace* face;
        FontSize size;
        uint32_t index;
        float added_weight = 0;
        int raised = 0; // pixels
    };

    Entry& EntryOf(char32_t character)
    {
        return character < common_.size() ? common_[character] : others_[character];
    }
    Source FindSource(char32_t character) const;
    int Measure(char32_t character, Entry& entry);
    const Glyph& Draw(char32_t character, Entry& entry);

    GlyphSources sources_;
    FontSize size_;
    FontMetrics metrics_;
    std::array<Entry, 128> common_;
    std::unordered_map<char32_t, Entry> others_;
};
