#pragma once

// Notes as the controls show and read them: a name and an octave. `base_octave` is the octave of MIDI note 0.

#include "framework/string.h"

#include <array>
#include <optional>

// `names` holds the names of the pitch classes, from C to B.
PString spell_note(int note, const std::array<const char*, 12>& names, int base_octave);

// Returns the MIDI note that the text names. Accepts "#", "b", "♯" and "♭" for the black keys, upper and
// lower case, and any blanks.
std::optional<int> read_note_name(const PString& typed, int base_octave);
