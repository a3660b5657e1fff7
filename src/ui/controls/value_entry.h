#pragma once

#include "framework/geometry.h"
#include "framework/string.h"

#include <functional>
#include <optional>

class UIElement;

// How a control has its value typed.
struct ValueEntry {
    PRect box; // it is widened where the text and a few more digits wouldn't fit
    PString text; // what the box opens with

    // Nothing for a text that holds no value. Without a parser: read_number.
    std::function<std::optional<double>(const PString& typed)> parse = {};

    std::function<void(double value)> store; // calls nobody
    std::function<void()> report; // may delete the control
};

// Opens the window's edit box, centred and with all its text selected, and returns at once. When the edit is
// accepted, the value is stored and then reported. The very text that the box opened with is only reported,
// since it may show the value rounded. A text without a value is like Escape: nothing is called. Neither is
// anything once the control has left its window.
void open_value_entry(UIElement& control, ValueEntry entry);

// For a control whose own text would show around the box. It is repainted when the answer changes.
bool is_being_typed_in(const UIElement& control);
