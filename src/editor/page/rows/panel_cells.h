#pragma once

#include "context/context_modes.h"
#include "context/context_options.h"
#include "framework/string.h"

#include <functional>
#include <memory>
#include <variant>
#include <vector>

class QuorvaneContext;
class UIElement;
struct PhraseState;

// Panels and pop-ups as plain data: a table is rows, a row is groups of cells. See panel_rows.h for what is
// made of them. Each control gets its `name` as an element, and takes its range from the table of options.
namespace panel {

// Says when something is shown or enabled. Null means always.
using Condition = bool (*)(const PhraseState& state);
bool for_melodies(const PhraseState& state);
bool for_chords(const PhraseState& state);

using MakeElement = std::function<std::unique_ptr<UIElement>()>;

struct Entry {
    PString label;
    int value;
};
using Entries = std::vector<Entry>;

// Appends the numbers from `first` to `last`, each labelled by the format: "%d times".
Entries with_numbers(Entries entries, const char* format, int first, int last);

// In place of a control's entries, when their labels depend on another option. Their values never do.
struct Relabel {
    Option by = {};
    Entries (*entries)(int value) = nullptr;
};

// A dialog below the control that opens it. Its content is made at each opening.
struct Popup {
    const char* title = nullptr;
    MakeElement content = {};
};

struct Label {
    const char* text;
};

// A label that is as wide as the widest caption of its table, so that the controls stand in one column.
struct Caption {
    const char* text;
};

// A horizontal line, alone in its row.
struct Line { };

// An empty row.
struct Blank { };

struct Button {
    // `dice` is what the click means to an operation that draws random numbers: see dice_click.
    using Call = std::function<void(QuorvaneContext& context, Run dice)>;

    const char* name;
    const char* label;
    PString help;
    Call call;
    Popup right_click = {}; // without one, the right button acts like the left
    Condition enabled_when = nullptr;
};

// For a button that always makes the same call, with Ctrl or without.
template <typename Member, typename... Arguments> Button::Call always(Member member, Arguments... arguments)
{
    return [=](QuorvaneContext& context, Run) { std::invoke(member, context, arguments...); };
}

// The help of an operation, with the sentence that says which notes it changes.
PString on_selected_notes(const char* help);

// A small icon. The title is its name and its help too.
struct Opener {
    Popup popup;
};

// One of the entries, as a text that is dragged, wheeled or right-clicked.
struct Chooser {
    const char* name;
    Option option;
    Entries entries;
    const char* help = "";
    Relabel relabel = {};
    Condition shown_when = nullptr; // it keeps its room where it needs no line of its own
    bool reverse = true; // upwards leads to the later entries
};

// All entries as buttons, or a menu field where these don't fit.
struct Choices {
    enum class Kind { one_of, bits };

    const char* name;
    Option option;
    Entries entries;
    const char* help = "";
    Kind kind = Kind::one_of;
    Relabel relabel = {};
};

Choices no_or_yes(const char* name, Option option, const char* help = "");

// A whole number with arrows.
struct Number {
    enum class Unit { as_it_is, with_plural };

    const char* name;
    Option option;
    const char* unit;
    const char* help;
    Unit unit_form = Unit::as_it_is;
};

// A MIDI note with arrows, shown by its name.
struct Note {
    const char* name;
    Option option;
    const char* help;
};

struct Slider {
    enum class Kind {
        rising,
        falling, // from the highest value to the lowest, with its end texts in capitals
    };

    const char* name;
    Option option;
    const char* caption;
    const char* format;
    const char* left_text;
    const char* right_text;
    const char* as_wide_as; // a text in the system font
    const char* help = "";
    Kind kind = Kind::rising;
};

struct CheckBox {
    const char* name;
    Option option;
    const char* label;
};

// An element that the table's owner makes and joins to the context.
struct Custom {
    MakeElement make;
};

using Cell = std::variant<Label, Caption, Line, Blank, Button, Opener, Chooser, Choices, Number, Note, Slider,
    CheckBox, Custom>;

// Cells that stay in one line.
using Group = std::vector<Cell>;

struct Row {
    std::vector<Group> groups;
    Condition shown_when = nullptr; // else it takes no room
};

using Table = std::vector<Row>;

Row alone(Cell cell);
Row captioned(const char* caption, Cell control);
Row only_when(Condition condition, Row row);

}
