#pragma once

class NoteList;

// Gives a rhythm at least `count` notes, for which it must have enough ticks. It has one note for each onset,
// and these stay: the longest notes are divided in two, with the rests behind them. Of equally long ones the
// last goes first, so that a rhythm gets busier towards its end. A rest before the first note becomes a note
// when none is longer.
void divide_rhythm(NoteList& rhythm, int count);
