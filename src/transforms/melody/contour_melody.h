#pragma once

#include "phrase/notes/basic_notes.h"
#include "transforms/melody/melody_options.h"

// Gives the notes of a rhythm their pitches, as steps of the scale, each by a move from the one before. The
// same options give the same melody. Chords count from `start` ticks before the list's beginning.
//
// Sets the options' message, and gives a letter for each move but the last: "r" repeated the note, "R"
// returned to the one before, "u" and "d" went a step up or down, "U" and "D" leapt.
PString generate_contour_melody(
    NoteList& notes, MelodyOptions& options, int start, std::span<const chord_note_degrees> chords = {});
