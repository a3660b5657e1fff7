#pragma once

#include "context/context_modes.h"
#include "phrase/notes/note_list.h"

// The lowest or the highest of the notes that are meant to begin within each eighth; of equal ones the first.
// These give indices, and take notes that are in order.
TArray<int> find_outer_notes(const PhraseNoteList& notes, OuterVoice voice);

// Those of them that aren't needed: for at least half of the time other notes sound further in, which stay.
// None is locked.
TArray<int> find_spare_outer_notes(const PhraseNoteList& notes, OuterVoice voice);
