#pragma once

#include "framework/string.h"

#include <array>
#include <atomic>

class Scale;

// Whether black keys are written with sharps or with flats.
enum class Notation { by_scale = 0, sharps = 1, flats = 2 };

// What users prefer when notes and chords are named. The editor sets it.
struct NamingPreferences {
    std::atomic<Notation> chord_notation = Notation::by_scale;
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

// "#" and "b", or "♯" and "♭". A user who has switched the Unicode signs off always gets ASCII.
enum class Accidentals { ascii, unicode };

// The name of a MIDI note, "Db" or "Db4", with sharps or flats as the user or else the scale prefers.
// Flats when there is neither a preference nor a scale.
PString note_name(int pitch, const Scale* scale, Accidentals accidentals = Accidentals::ascii);
PString note_name_with_octave(int pitch, const Scale* scale, Accidentals accidentals = Accidentals::ascii);

struct NoteNameStyle {
    bool octave = false;
    Accidentals accidentals = Accidentals::ascii;
};

// The same, but sharps when there is neither a preference nor a scale.
PString note_name_string(int pitch, const Scale* scale, NoteNameStyle style = {});
