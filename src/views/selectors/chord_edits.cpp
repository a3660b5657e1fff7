#include "views/selectors/chord_edits.h"

#include "music/chords/chord_library.h"

#include <algorithm>

std::optional<MyChord> chord_with_type(const MyChord& chord, std::string_view name)
{
    MyChord type;
    if (!chord_library || !chord_library->GetChordByName(name, type))
        return std::nullopt;
    MyChord edited = chord;
    edited.SetType(type);
    return edited;
}

MyChord chord_with_toggled_tone(const MyChord& chord, int interval)
{
    MyChord edited = chord;
    if (chord.HasInterval(interval)) {
        if (interval != 0)
            edited.RemoveInterval(interval);
        return edited;
    }
    const OfferedTone* added = std::ranges::find(offered_tones, interval, &OfferedTone::interval);
    for (const OfferedTone& tone : offered_tones) {
        if (added != std::end(offered_tones) && tone.degree == added->degree)
            edited.RemoveInterval(tone.interval);
    }
    edited.AddInterval(interval);
    return edited;
}
