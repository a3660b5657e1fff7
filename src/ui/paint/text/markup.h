#pragma once

#include "framework/string.h"

#include <cstdint>
#include <vector>

// Tags in a text, in square brackets. What is no tag is text, and capitals count as small letters but for
// [/f], [ui and [uc.
//
//   [b] [i] [m] [l] [k] [t] [n] [u]  bold, italic, medium, light, black, thin, condensed, underlined; until
//   [/b] ... [c:RRGGBB] [c:AARRGGBB] [/c]     a colour; below 01000000 one of the theme
//   [*1.2] [/*]   [=20] [/=]         that many times as large as the text around the block; that many points
//   [f:Roboto] [/f]                  another font
//   [d1] [t1]                        sets a tab stop here (0 to 9); goes on at a tab stop
//   ['dice'] ['dice':2]              an icon; twice as wide as high
//   [0x1] [ui1] [uc1]                an image; an element on the line, centred on it: see PStyledText

// A piece of the text with one look, or something that stands in its line.
struct parse_info_styled {
    enum Kind { text_run, set_tab_stop, go_to_tab_stop, icon, image, element, centred_element };

    Kind kind = text_run;
    std::string_view text; // for all other kinds the tag
    uint32_t number = 0; // of a tab stop, an image or an element; the code of an icon
    float icon_scale = 1; // its width as a multiple of its height

    uint32_t color = 0; // 0 = the block's; below 0x1000000 a colour of the theme
    float scale = 1; // of the base font; below 0: a size in points
    int style = 0; // PFont::Style
    std::string_view font_name; // "" = the base font's
    bool starts_line = false; // after a line break
    bool space_follows = false; // one or more, when words are split
};

// How a text with tags is to be read.
struct ParseOptions {
    bool has_tags = true; // else brackets are text
    bool split_words = false; // at spaces, to wrap lines
};

// The result points into the text.
std::vector<parse_info_styled> parse_markup(std::string_view text, ParseOptions options = {});
