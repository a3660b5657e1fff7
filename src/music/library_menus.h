#pragma once

#include "framework/fourcc.h"

#include <string_view>

class Database2;
struct UIPopUp;

// Menus of what the libraries offer. Each item's message has the name of a record as "name": look it up when
// the item is chosen, for the record may be gone by then.

// The codes of these messages
constexpr uint32_t library_item_chosen = fourcc("item");
constexpr uint32_t scale_chosen = fourcc("scal"); // in the menu of scales

// Chords and scales without a group, then a sub-menu for each group.
void build_chord_menu(UIPopUp& menu);
void build_scale_menu(UIPopUp& menu);

// A sub-menu for each group inside this one, such as `Jazz`, then the group's own items.
void build_library_group_menu(
    const Database2& library, UIPopUp& menu, std::string_view group, uint32_t what = library_item_chosen);

// The voicings that everybody has for a number of chord tones (0 = any), the current one checked.
// Each item's value is the voicing's text.
void build_voicing_menu(UIPopUp& menu, int tone_count, std::string_view current_voicing);
