#include "ui/controls/note_text.h"

#include "music/note_names.h"
#include "music/note_names_unicode.h"
#include "music/pitch_class.h"

PString spell_note(int note, const std::array<const char*, 12>& names, int base_octave)
{
    return PString(names[pitch_class(note)]) + std::to_string(int64_t{note / 12} + base_octave);
}

std::optional<int> read_note_name(const PString& typed, int base_octave)
{
    constexpr int highest_note = 127;
    const PString name = typed.WithoutChar(' ').WithoutChar('\t');
    for (int note = 0; note <= highest_note; note++) {
        for (const auto* names :
            {&note_names_sharp, &note_names_flat, &note_names_sharp_unicode, &note_names_flat_unicode}) {
            if (strcmp_nocase(spell_note(note, *names, base_octave).CStr(), name.CStr()) == 0)
                return note;
        }
    }
    return std::nullopt;
}
