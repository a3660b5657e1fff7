#pragma once

#include "ui/paint/theme/color_ids.h"

#include <array>
#include <span>
#include <string_view>

// An entry of the colour manager as we ship it.
struct ThemeColor {
    uint32_t id;
    uint32_t value;
    std::string_view name = {};
    bool may_become_translucent = false; // where the user changes it; what is translucent always may
};

// What every interface has, and what the editor adds: the user finds them by these names.
std::span<const ThemeColor> interface_colors();
std::span<const ThemeColor> editor_colors();

// Sets every entry. Later layers go over earlier ones.
struct Theme {
    std::string_view name;
    std::array<std::span<const ThemeColor>, 5> layers;
};
std::span<const Theme> built_in_themes();
