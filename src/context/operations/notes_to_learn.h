#pragma once

#include "phrase/notes/note_list.h"

// What the Markov chain learns of a phrase. New melodies are made of learned distances, and those of hands
// would add up and carry them away from the beat. So the notes of a take go to a grid: of sixteenths or
// triplets, whichever the whole take is nearer to once its average lateness is taken off. What meets at a
// place would be learned as a chord, so only the longest note stays there, with those that are struck with
// it. Where a quarter of the notes would be lost by this, the grid is twice as fine.
//
// The notes are in order. Those of programs are learned as they are.
PhraseNoteList notes_to_learn(const PhraseNoteList& notes);
