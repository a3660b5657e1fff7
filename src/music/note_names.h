#pragma once

#include "framework/string.h"

#include <array>
#include <atomic>

class Scale;

// What users prefer when notes and chords are named. The editor sets it.
struct NamingPreferences {
    std::atomic<int> chord_notation = 0; // 0 as the scale has it, 1 sharps, 2 flats
    std::atomic<bool> use_utf8_for_sharp_flat = true;
    std::atomic<int> base_octave = -1; // the printed octave of MIDI note 0
};
extern NamingPreferences naming_preferences;

// By pitch class.
extern const std::array<const char*, 12> note_names_sharp;
extern const std::array<const char*, 12> note_names_flat;
extern const std::array<const char*, 12> note_names_sharp_and_flat;
extern const std::array<const char*, 12> note_names_sharp_and_flat_unicode;

// "I" to "XXIV".
extern const std::array<const char*, 24> roman_numeral_names;

// The value of the numeral at the start of the text, 0 without one.
int parse_roman_numeral(std::string_view text);

// The name of a MIDI note, spelled for the scale. Without a scale and without a user's preference the first
// one gives sharps and the two others flats.
PString note_name_string(int pitch, bool with_octave, const Scale* scale, bool allow_unicode);
PString note_name(int pitch, const Scale* scale, bool allow_unicode);
PString note_name_with_octave(int pitch, const Scale* scale, bool allow_unicode);
