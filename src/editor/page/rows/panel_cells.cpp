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

}
