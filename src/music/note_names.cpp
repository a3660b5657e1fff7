#include "music/note_names.h"

#include "music/note_names_unicode.h"
#include "music/pitch_class.h"
#include "music/scales/scale.h"

#include <algorithm>

NamingPreferences naming_preferences;

const std::array<const char*, 12> note_names_sharp = {
    "C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"};
const std::array<const char*, 12> note_names_flat = {
    "C", "Db", "D", "Eb", "E", "F", "Gb", "G", "Ab", "A", "Bb", "B"};
const std::array<const char*, 12> note_names_sharp_and_flat = {
    "C", "C#/Db", "D", "D#/Eb", "E", "F", "F#/Gb", "G", "G#/Ab", "A", "A#/Bb", "B"};
const std::array<const char*, 12> note_names_sharp_and_flat_unicode = {
    "C", "C♯/D♭", "D", "D♯/E♭", "E", "F", "F♯/G♭", "G", "G♯/A♭", "A", "A♯/B♭", "B"};

const std::array<const char*, 12> note_names_sharp_unicode = {
    "C", "C♯", "D", "D♯", "E", "F", "F♯", "G", "G♯", "A", "A♯", "B"};
const std::array<const char*, 12> note_names_flat_unicode = {
    "C", "D♭", "D", "E♭", "E", "F", "G♭", "G", "A♭", "A", "B♭", "B"};

const std::array<const char*, 24> roman_numeral_names = {"I", "II", "III", "IV", "V", "VI", "VII", "VIII",
    "IX", "X", "XI", "XII", "XIII", "XIV", "XV", "XVI", "XVII", "XVIII", "XIX", "XX", "XXI", "XXII", "XXIII",
    "XXIV"};

int parse_roman_numeral(std::string_view text)
{
    std::string_view run = text.substr(0, text.find_first_not_of("IVXivx"));
    auto found = std::ranges::find_if(
        roman_numeral_names, [run](const char* name) { return to_lower(name) == to_lower(run); });
    return found == roman_numeral_names.end() ? 0 : static_cast<int>(found - roman_numeral_names.begin()) + 1;
}

static bool spells_flats(const Scale* scale, Notation without_scale)
{
    Notation notation = naming_preferences.chord_notation;
    if (notation != Notation::by_scale)
        return notation != Notation::sharps;
    return scale ? scale->PrefersFlats() == FlatPreference::flats : without_scale == Notation::flats;
}

static const char* pitch_class_name(int pitch, bool flats, Accidentals accidentals)
{
    bool unicode = accidentals == Accidentals::unicode && naming_preferences.use_utf8_for_sharp_flat;
    const auto& sharp_names = unicode ? note_names_sharp_unicode : note_names_sharp;
    const auto& flat_names = unicode ? note_names_flat_unicode : note_names_flat;
    return (flats ? flat_names : sharp_names)[pitch_class(pitch)];
}

static int printed_octave(int pitch)
{
    return floor_div(pitch, 12) + naming_preferences.base_octave;
}

PString note_name_string(int pitch, const Scale* scale, NoteNameStyle style)
{
    const char* name = pitch_class_name(pitch, spells_flats(scale, Notation::sharps), style.accidentals);
    return style.octave ? PString::Format("%s%d", name, printed_octave(pitch)) : name;
}

PString note_name(int pitch, const Scale* scale, Accidentals accidentals)
{
    return pitch_class_name(pitch, spells_flats(scale, Notation::flats), accidentals);
}

PString note_name_with_octave(int pitch, const Scale* scale, Accidentals accidentals)
{
    return PString::Format("%s%d", note_name(pitch, scale, accidentals).CStr(), printed_octave(pitch));
}
