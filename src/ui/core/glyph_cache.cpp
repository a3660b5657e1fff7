#include "ui/core/glyph_cache.h"

PSmallBitmapCache::PSmallBitmapCache(const GlyphSources& sources, FontSize size)
    : sources_(sources), size_(size), metrics_(sources.face ? sources.face->Metrics(size) : FontMetrics())
{
}

PSmallBitmapCache::Source PSmallBitmapCache::FindSource(char32_t character) const
{
    constexpr char32_t flat_sign = U'\u266D';
    const auto find = [&](const std::shared_ptr<FontFace>& face) {
        return face ? face->GlyphIndex(character) : 0;
    };
    if (const uint32_t index = find(sources_.face))
        return {sources_.face.get(), size_, index};
    if (const uint32_t index = find(sources_.symbols))
        return {sources_.symbols.get(), {size_.size, character == flat_sign ? 0 : size_.width}, index};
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
        entry.glyph = source.face->DrawGlyph(source.size, source.index);
    entry.state = Entry::drawn;
    return entry.glyph;
}
