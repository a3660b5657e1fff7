#include "context/host_signature.h"

#include <algorithm>

std::optional<TimeSignature> HostSignature::InBeatsOf(TimeSignature phrase) const
{
    constexpr int quarters = 4;
    constexpr int most_beats = 16;
    if (denominator < 0)
        return {};
    const bool is_long_beat = denominator == 1 || denominator == 2;
    const int beat = is_long_beat ? denominator : std::max(denominator / quarters, 1) * quarters;
    const int64_t beats = static_cast<int64_t>(numerator) * phrase.denominator / beat;
    if (beats < 1 || beats > most_beats)
        return {};
    return TimeSignature{static_cast<int8_t>(beats), phrase.denominator};
}
