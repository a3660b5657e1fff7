#pragma once

#include <vector>

class PhraseNoteList;

// A note of a list, to be played again at another time
struct NoteRepeat {
    int source; // its index in the list
    int start;
    int length;
    bool is_dropped = false;
};

// Works out what PhraseNoteList::InsertLegato would do with each repeat in turn, without walking the list for
// each: shortens the list's notes and the repeats, and marks the repeats that it would refuse. Inserts
// nothing.
void fit_repeats_legato(PhraseNoteList& notes, std::vector<NoteRepeat>& repeats);
