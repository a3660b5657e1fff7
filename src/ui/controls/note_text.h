#pragma once

// Notes as the controls show and read them: a name and an octave. `base_octave` is the octave of MIDI note 0.

#include "framework/string.h"

#include <array>
#include <optional>

// The names are one of the tables of music/note_names.h.
PString spell_note(int note, const std::array<const char*, 12>& names, int base_octave);

// The MIDI note that is written so, with "#", "b", "♯" or "♭", in any case and whatever the blanks.
std::optional<int> read_note_name(const PString& typed, int base_octave);
