#pragma once

#include "phrase/notes/note_list.h"

// Moves the place where one chord gives way to the next: what began or ended there goes along, as far beside
// it as it was played, and what lies in between is gone. The notes are in order.
void move_chord_edge(PhraseNoteList& notes, int from, int to);
