#include "ui/paint/svg_icon.h"

#include "ui/paint/embedded_file.h"
#include "ui/paint/icon_names.h"
#include "ui/paint/text/font_engine.h"
#include "ui/paint/theme/color_manager.h"

#include <SDL_image.h>

#include <algorithm>
#include <mutex>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

namespace {

struct IconKey {
    uint32_t code;
    uint32_t color;
    int size;

    bool operator==(const IconKey&) const = default;
};

struct IconKeyHash {
    size_t operator()(const IconKey& key) const
    {
        const uint64_t low = static_cast<uint64_t>(key.code) << 32 | key.color;
        return (low ^ static_cast<uint64_t>(key.size) << 20) * 0x9E3779B97F4A7C15 >> 16;
    }
};

struct Icon {
    std::vector<uint32_t> pixels;
    PBufferWindow view;
};

std::span<const uint8_t> find_drawing(uint32_t code)
{
    const auto icon = std::find_if(std::begin(icon_names), std::end(icon_names),
        [code](const IconName& other) { return other.code == code; });
    if (icon == std::end(icon_names))
        return {};
    return embedded_file(std::string(icon->name) + ".svg");
}

// Only the drawing's coverage counts: the colour is ours.
Icon render_svg_icon(std::span<const uint8_t> drawing, int size, uint32_t color)
{
    SDL_RWops* stream = SDL_RWFromConstMem(drawing.data(), static_cast<int>(drawing.size()));
    SDL_Surface* surface = IMG_LoadSizedSVG_RW(stream, size, size);
    SDL_RWclose(stream);
    if (!surface)
        return {};
    Icon icon;
    icon.pixels.reserve(static_cast<size_t>(surface->w) * static_cast<size_t>(surface->h));
    for (int y = 0; y < surface->h; y++) {
        const auto* row = reinterpret_cast<const uint32_t*>(
            static_cast<const uint8_t*>(surface->pixels) + static_cast<ptrdiff_t>(y) * surface->pitch);
        for (int x = 0; x < surface->w; x++)
            icon.pixels.push_back((row[x] & 0xFF000000) | (color & 0xFFFFFF));
    }
    icon.view = PBufferWindow(icon.pixels.data(), surface->w, surface->h);
    SDL_FreeSurface(surface);
    return icon;
}

}

const PBufferWindow* get_svg_icon(uint32_t code, uint32_t color, int size)
{
    static std::mutex mutex;
    static std::unordered_map<IconKey, Icon, IconKeyHash> icons;

    // Both ask others who have locks of their own; text is drawn with the font engine's lock held.
    if (size < 1)
        size = static_cast<int>(PFontEngine::Instance().GetLineHeight());
    color = UIColorManager::Instance().GetColor(color) & 0xFFFFFF;

    std::lock_guard guard(mutex);
    const IconKey key{code, color, size};
    if (const auto known = icons.find(key); known != icons.end())
        return &known->second.view;
    const auto drawing = find_drawing(code);
    if (drawing.empty())
        return nullptr;
    return &icons.emplace(key, render_svg_icon(drawing, size, color)).first->second.view;
}
