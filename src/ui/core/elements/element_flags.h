#pragma once

#include <cstdint>

// A set of the switches below. They tell the window how to paint an element and what input it wants, and
// the layout how to treat it.
using ElementFlags = uint32_t;

namespace element_flag {

// Painting
constexpr ElementFlags draws = 0x40; // Draw is called; moving and resizing repaint it
constexpr ElementFlags clips_children = 0x80; // to its frame, or to its viewport
constexpr ElementFlags draws_overlay = 0x400000; // DrawOverlay is called, after the children

// Input
constexpr ElementFlags takes_hover = 0x2; // gets MouseOver
constexpr ElementFlags takes_presses = 0x8; // gets presses, releases and wheel turns
constexpr ElementFlags has_help = 0x10;
constexpr ElementFlags hides_later_siblings = 0x20; // a hit inside it ends the search
constexpr ElementFlags lets_misses_through = 0x4000; // without a hit inside it, later siblings are asked
constexpr ElementFlags has_shape = 0x8000; // ContainsPoint decides whether a press hits
constexpr ElementFlags wins_presses = 0x8000000; // what takes presses in this subtree beats all else
constexpr ElementFlags passes_wheel = 0x80000000; // to its parent

// Layout
constexpr ElementFlags collapsed = 0x1; // set by a box that has no room for it
constexpr ElementFlags collapsible = 0x200;
constexpr ElementFlags collapses_children = 0x800; // the collapsible ones, last first, until the rest fits
constexpr ElementFlags tightest_max_width = 0x1000000; // a column is no wider than any child may be
constexpr ElementFlags tightest_max_height = 0x2000000; // a row is no higher than any child may be
constexpr ElementFlags no_room_when_hidden = 0x4000000;

// Scrolling
constexpr ElementFlags scrolls_with_parent = collapses_children; // uses its parent's scroll record
constexpr ElementFlags scroll_places_content = 0x40000000; // the offsets are the content's place in the frame

// For elements that measure a text or a picture
constexpr ElementFlags width_follows_content = 0x1000; // a new content resizes it
constexpr ElementFlags height_follows_content = 0x2000;
constexpr ElementFlags min_width_from_content = 0x40000;
constexpr ElementFlags min_height_from_content = 0x80000;
constexpr ElementFlags max_width_from_content = 0x100000;
constexpr ElementFlags max_height_from_content = 0x200000;
constexpr ElementFlags size_follows_content = width_follows_content | height_follows_content;
constexpr ElementFlags min_size_from_content = min_width_from_content | min_height_from_content;
constexpr ElementFlags max_size_from_content = max_width_from_content | max_height_from_content;

// For buttons of which only one is on
constexpr ElementFlags exclusive = 0x4; // among its siblings
constexpr ElementFlags exclusive_among_cousins = 0x100; // among the children of its parent's siblings too
constexpr ElementFlags exclusive_among_nephews = 0x400; // among the children of its siblings too

} // namespace element_flag
