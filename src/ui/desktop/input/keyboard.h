#pragma once

#include "framework/string.h"

#include <cstdint>

// What get_modifier_keys() tells, as bits. A lock counts while it is on.
struct ModifierKey {
    static constexpr int shift = 0x0001;
    static constexpr int ctrl = 0x0002;
    static constexpr int alt = 0x0004;
    static constexpr int super = 0x0008;
    static constexpr int caps_lock = 0x0010;
    static constexpr int scroll_lock = 0x0020;
    static constexpr int num_lock = 0x0040;
    static constexpr int left_shift = 0x0080;
    static constexpr int right_shift = 0x0100;
    static constexpr int left_ctrl = 0x0200;
    static constexpr int right_ctrl = 0x0400;
    static constexpr int left_alt = 0x0800;
    static constexpr int right_alt = 0x1000;
    static constexpr int left_super = 0x2000;
    static constexpr int right_super = 0x4000;
};

// Our codes of the keys that move about and edit.
struct NamedKey {
    static constexpr int home = 1;
    static constexpr int end = 4;
    static constexpr int insert = 5;
    static constexpr int backspace = 8;
    static constexpr int tab = 9;
    static constexpr int page_up = 11;
    static constexpr int page_down = 12;
    static constexpr int enter = 13;
    static constexpr int escape = 27;
    static constexpr int left = 28;
    static constexpr int right = 29;
    static constexpr int up = 30;
    static constexpr int down = 31;
    static constexpr int space = 32;
    static constexpr int forward_delete = 127;
};

// The keys that are held at this moment, whoever has the keyboard. From any thread; 0 while no window is
// open.
int get_modifier_keys();

// SDL's key for a shortcut. SDL 2 keeps to the layout of its start, so all but digits are by `character`, the
// Latin one that the key has now. Without one, where there is a letter of another script, it is the one that
// keyboards have at the same place, which SDL's scancode names.
int32_t ui_latin_key(int32_t sdl_key, int scancode, int32_t character);

// Our code of a key, from SDL's. Letters are capitals, F1 is 0x1001, the arrows are 28 to 31; a key without a
// code of its own keeps SDL's. 0 for keys that only modify others.
int ui_key_code(int32_t sdl_key);

// The character that a key stands for by itself, 0 = none.
int ui_key_char(int32_t sdl_key);

// Whether a text may follow the press.
bool ui_key_types(int32_t sdl_key);

// Our code as users see it in a shortcut: "Page Up", "F5", "A".
PString ui_key_name(int code);
