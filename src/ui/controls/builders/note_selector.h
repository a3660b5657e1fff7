#pragma once

#include "music/note_names.h"
#include "ui/controls/fields/value_selector.h"

#include <optional>

// A MIDI note with its octave, "F#3": with flats when the user prefers them, else with sharps.
PString note_selector_name(int16_t note, Accidentals accidentals);

// The formatter and the parser of a field that shows a note.
PString note_selector_format(int16_t note);

// Takes a name in any spelling, or a number.
std::optional<int16_t> note_selector_parse(const PString& text);

// Such a field, as plain text that is dragged, wheeled and typed into.
std::unique_ptr<UIValueSelector<int16_t>> make_note_selector(
    int16_t lowest, int16_t highest, int16_t note, SelectorFlags flags = 0);
