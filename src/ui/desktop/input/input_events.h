#pragma once

#include "framework/geometry.h"
#include "framework/string.h"

#include <cstdint>
#include <span>
#include <string>

// What a window tells its owner. Points are pixels of the window, modifiers the bits of
// ui/desktop/input/keyboard.h.

using NativeHandle = std::uintptr_t; // an X11 window id, 0 = none

// In pixels.
struct WindowSize {
    int width = 0;
    int height = 0;

    bool operator==(const WindowSize&) const = default;
};

// Where a window lies, in pixels of the screen.
struct ScreenPlace {
    PRect frame; // without what a window manager adds
    PRect monitor; // the one on which the user last pressed in it, else that of its middle

    bool operator==(const ScreenPlace&) const = default;
};

// Bits of the pressed buttons; a press and a release carry one of them, or 0 for any other button.
constexpr int pointer_left = 1;
constexpr int pointer_right = 2;
constexpr int pointer_middle = 4;

// Where the pointer is and which of its buttons are down.
struct PointerState {
    PPoint at;
    int buttons = 0;
};

enum class PointerAction { move, press, release, leave };

// Something that the user did with the pointer in a window.
struct PointerEvent {
    PointerAction action = PointerAction::move;
    PPoint at; // outside the window when the pointer has left it, also while a button is held
    int button = 0;
    int clicks = 0; // of a press: 2 for the second of a double click
    int modifiers = 0; // of a press
};

// A notch of the mouse wheel, or as much as it turned at once.
struct WheelEvent {
    PPoint at;
    float delta = 0; // notches, positive away from the user
    int modifiers = 0;

    // For an element: it has taken the notch before this one too. What that meant counts, not the place.
    bool goes_on = false;
};

// A press or release as X tells it.
struct RawKey {
    uint32_t code = 0; // of X; 0 = there was none
    uint32_t state = 0;
    uint32_t time_ms = 0;
    bool was_passed_on = false; // by the host, which doesn't want it back
    int32_t character = 0; // Latin, that it has in the layout of this moment, without Shift; 0 = none
};

// A press, also a repeated one. Modifier keys alone tell nothing.
struct KeyEvent {
    int key = 0; // the system's key code
    int character = 0; // that the key stands for by itself, 0 = none
    PString text; // what the keyboard's layout made of it, often empty
    int modifiers = 0;
    int press = 0; // a number for each, which its repetitions share; 0 = text without a key
    RawKey raw = {}; // for giving it back to the host
};

enum class FocusChange {
    gained,
    lost, // to another window, while this one wanted the keyboard
    given_up, // at a time when it didn't; by the time it hears of this, it may want the keyboard again
};

enum class DragAction { over, left, dropped }; // only files can be dropped

// Something that another program drags over the window.
struct DragEvent {
    DragAction action = DragAction::over;
    PPoint at;
    std::span<const std::string> files; // their paths, valid during the call; empty when it isn't files
};
