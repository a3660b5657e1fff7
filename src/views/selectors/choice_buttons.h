#pragma once

#include "ui/widgets/buttons/button.h"

struct UIMenuItem;

// What the pop-ups of the selectors are made of: rows of words, of which the one under the pointer gets a
// round ground.

// Appends a row to a column.
UIElement& add_choice_row(UIElement& column);

// Appends a button to a row. In a narrow window the buttons move closer together.
UIButton& add_choice_button(UIElement& row, std::string_view label, std::function<void()> on_pick);

// What would leave the scale is red, but can be picked.
void tint_choice_button(UIButton& button, bool is_in_scale);

// A line of a table of buttons, each of which stands for a record of a library.
struct LibraryChoice {
    int row;
    const char* label;
    const char* record = nullptr; // where its name isn't the label

    const char* Record() const { return record ? record : label; }
};

// Appends the button to its row of the column, which it begins if need be.
UIButton& add_choice_button(UIElement& column, const LibraryChoice& choice, std::function<void()> on_pick);

// The name of the record behind an item of a library's menu.
PString chosen_record(const UIMenuItem& item);
