#pragma once

#include "framework/string.h"

#include <vector>

struct UIPopUp;

// A copy of one item of a menu, as it is shown.
struct MenuEntry {
    static constexpr int none = -1;

    PString label; // plain text
    PString shortcut;
    int marked_at = none; // the byte of the label at which its underlined letter begins
    int command_id = 0;
    int submenu = none; // among the pages
    bool is_separator = false;
    bool is_checked = false;
    bool is_enabled = true;

    bool CanBeChosen() const { return is_enabled && !is_separator; }
};

// A copy of one level of a menu: its items may be made anew while it is open. Rows are counted from 0; those
// that it gives can be chosen, or are `none`.
struct MenuPage {
    static constexpr int none = MenuEntry::none;

    std::vector<MenuEntry> entries;

    int Count() const { return static_cast<int>(entries.size()); }
    const MenuEntry& operator[](int row) const { return entries[static_cast<size_t>(row)]; }

    // The next one down (1) or up (-1), round the ends. From `none`: the first or the last.
    int Next(int row, int direction) const;

    // So many rows away, or as near as can be, without going round.
    int Jump(int row, int distance) const;

    // Capitals match small letters.
    int MarkedWith(char32_t letter) const;
    int NextBeginningWith(int row, char32_t letter) const;
};

// The first page is that of the menu itself. An empty sub-menu makes its item disabled.
std::vector<MenuPage> copy_menu(const UIPopUp& menu);
