#include "editor/page/rows/panel_cells.h"

#include "context/phrase_state.h"

namespace panel {

bool for_melodies(const PhraseState& state)
{
    return state.is_monophonic;
}

bool for_chords(const PhraseState& state)
{
    return !state.is_monophonic;
}

Entries with_numbers(Entries entries, const char* format, int first, int last)
{
    for (int number = first; number <= last; ++number)
        entries.push_back({PString::Format(format, number), number});
    return entries;
}

PString on_selected_notes(const char* help)
{
    return PString(help)
        + "\n\nThis is applied on unlocked selected notes, or all unlocked notes if there is no selection.";
}

Choices no_or_yes(const char* name, Option option, const char* help)
{
    return {name, option, {{"No", 0}, {"Yes", 1}}, help};
}

Row alone(Cell cell)
{
    return {.groups = {Group{std::move(cell)}}};
}

Row captioned(const char* caption, Cell control)
{
    return {.groups = {Group{Caption{caption}, std::move(control)}}};
}

Row only_when(Condition condition, Row row)
{
    row.shown_when = condition;
    return row;
}

}
