#include "ui/controls/builders/note_selector.h"

#include "framework/read_number.h"
#include "music/note_names_unicode.h"
#include "music/pitch_class.h"

#include <algorithm>
#include <limits>

namespace {

constexpr int highest_note = 127;

PString spell(int note, Notation notation, Accidentals accidentals)
{
    const bool is_unicode = accidentals == Accidentals::unicode;
    const auto& sharps = is_unicode ? note_names_sharp_unicode : note_names_sharp;
    const auto& flats = is_unicode ? note_names_flat_unicode : note_names_flat;
    const bool has_sharps = notation == Notation::by_scale || notation == Notation::sharps;
    const int64_t octave = int64_t{note / 12} + naming_preferences.base_octave;
    return PString((has_sharps ? sharps : flats)[pitch_class(note)]) + std::to_string(octave);
}

bool is_name_of(int note, const PString& text)
{
    for (Notation notation : {Notation::sharps, Notation::flats}) {
        for (Accidentals accidentals : {Accidentals::ascii, Accidentals::unicode}) {
            if (strcmp_nocase(spell(note, notation, accidentals).CStr(), text.CStr()) == 0)
                return true;
        }
    }
    return false;
}

PString without_outer_blanks(std::string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    return text.substr(0, text.find_last_not_of(" \t") + 1);
}

} // namespace

PString note_selector_name(int16_t note, Accidentals accidentals)
{
    return spell(note, naming_preferences.chord_notation, accidentals);
}

PString note_selector_format(int16_t note)
{
    return note_selector_name(note, Accidentals::unicode);
}

std::optional<int16_t> note_selector_parse(const PString& text)
{
    const PString name = without_outer_blanks(text);
    for (int note = 0; note <= highest_note; note++) {
        if (is_name_of(note, name))
            return note;
    }
    const std::optional<float> number = read_number(text);
    if (!number)
        return std::nullopt;
    using Limits = std::numeric_limits<int16_t>;
    return static_cast<int16_t>(std::clamp<float>(*number, Limits::min(), Limits::max()));
}

std::unique_ptr<UIValueSelector<int16_t>> make_note_selector(int16_t lowest, int16_t highest, int16_t note)
{
    auto selector = std::make_unique<UIValueSelector<int16_t>>(selector_flag::text_mode);
    selector->SetRange(lowest, highest, 1, 1, "");
    selector->SetFormatter(note_selector_format, note_selector_parse);
    selector->SetValue(note);
    return selector;
}
