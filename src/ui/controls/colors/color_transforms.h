#pragma once

// What the user can do to the source of a theme's colour, and how an entry of the colour manager stores that.

#include "framework/string.h"

#include <vector>

// One transformation with its strength, such as "Lighten By 10%". The default changes nothing.
struct ColorTransform {
    // The numbers are those of apply_color_variant(). Themes may hold others, which the user isn't offered.
    enum class Kind : uint8_t {
        none = 0,
        lighten = 1,
        darken = 2,
        opacity = 3,
        saturate = 4,
        desaturate = 5,
        black_or_white = 8,
        hue = 11,
    };

    Kind kind = Kind::none;
    int percent = 0;

    // The lower 16 bits of an alias hold it. Percentages are stored in steps of 5.
    static ColorTransform OfAlias(uint32_t alias);
    uint32_t AliasBits() const;

    // Empty for a kind that isn't offered.
    PString Caption() const;

    bool operator==(const ColorTransform&) const = default;
};

// All that the user is offered, in the order of the menu.
std::vector<ColorTransform> offered_color_transforms();
