#include "ui/controls/builders/note_selector.h"

#include "framework/read_number.h"
#include "music/note_names_unicode.h"
#include "ui/controls/note_text.h"

#include <algorithm>
#include <limits>

PString note_selector_name(int16_t note, Accidentals accidentals)
{
    const bool is_unicode = accidentals == Accidentals::unicode;
    const auto& sharps = is_unicode ? note_names_sharp_unicode : note_names_sharp;
    const auto& flats = is_unicode ? note_names_flat_unicode : note_names_flat;
    const Notation notation = naming_preferences.chord_notation;
    const bool has_sharps = notation == Notation::by_scale || notation == Notation::sharps;
    return spell_note(note, has_sharps ? sharps : flats, naming_preferences.base_octave);
}

PString note_selector_format(int16_t note)
{
    return note_selector_name(note, Accidentals::unicode);
}

std::optional<int16_t> note_selector_parse(const PString& text)
{
    if (const std::optional<int> note = read_note_name(text, naming_preferences.base_octave))
        return *note;
    const std::optional<float> number = read_number(text);
    if (!number)
        return std::nullopt;
    using Limits = std::numeric_limits<int16_t>;
    return static_cast<int16_t>(std::clamp<float>(*number, Limits::min(), Limits::max()));
}

std::unique_ptr<UIValueSelector<int16_t>> make_note_selector(
    int16_t lowest, int16_t highest, int16_t note, SelectorFlags flags)
{
    auto selector = std::make_unique<UIValueSelector<int16_t>>(selector_flag::text_mode | flags);
    selector->SetRange(lowest, highest, 1, 1, "");
    selector->SetFormatter(note_selector_format, note_selector_parse);
    selector->SetValue(note);
    return selector;
}
