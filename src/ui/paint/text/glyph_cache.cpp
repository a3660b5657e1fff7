#include "ui/paint/text/glyph_cache.h"

PSmallBitmapCache::PSmallBitmapCache(const GlyphSources& sources, FontSize size)
    : sources_(sources), size_(size), metrics_(sources.face ? sources.face->Metrics(size) : FontMetrics())
{
}

// The symbol face's signs for flat, natural and sharp are made for music staves: they are thin and hang low.
// Next to the letters of a chord, they must be heavier and higher. The flat is never condensed.
PSmallBitmapCache::Source PSmallBitmapCache::FindSource(char32_t character) const
{
    constexpr char32_t flat = U'\u266D', sharp = U'\u266F';
    const auto find = [&](const std::shared_ptr<FontFace>& face) {
        return face ? face->GlyphIndex(character) : 0;
    };
    if (const uint32_t index = find(sources_.face))
        return {sources_.face.get(), size_, index};
    if (const uint32_t index = find(sources_.symbols)) {
        Source source = {sources_.symbols.get(), {size_.size, character == flat ? 0 : size_.width}, index};
        if (character >= flat && character <= sharp) {
            source.added_weight = static_cast<float>(metrics_.ascent) / 48;
            source.raised = (metrics_.ascent + 3) / 7;
        }
        return source;
    }
    return {sources_.standard.get(), size_, find(sources_.standard)};
}

int PSmallBitmapCache::Measure(char32_t character, Entry& entry)
{
    const Source source = FindSource(character);
    entry.glyph.advance = source.face ? source.face->MeasureGlyph(source.size, source.index) : 0;
    entry.state = Entry::measured;
    return entry.glyph.advance;
}

const Glyph& PSmallBitmapCache::Draw(char32_t character, Entry& entry)
{
    const Source source = FindSource(character);
    if (source.face)
        entry.glyph = source.face->DrawGlyph(source.size, source.index, source.added_weight);
    entry.glyph.top += source.raised;
    entry.state = Entry::drawn;
    return entry.glyph;
}
