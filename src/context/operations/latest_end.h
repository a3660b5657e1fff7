#pragma once

#include "phrase/notes/note_list.h"

#include <algorithm>

// Where a note of the phrase may end once it has got another place. Only a locked one that sounds beyond the
// phrase may go on to do so.
inline int latest_end_of(const PhraseNoteEvent& note, const PhraseNoteList& phrase)
{
    return note.IsLocked() ? std::max(note.End(), phrase.length) : phrase.length;
}
