#pragma once

#include "music/ticks.h"

#include <optional>

// A time signature as a host tells it: any two numbers.
struct HostSignature {
    int numerator = 0;
    int denominator = 0;

    // The same bar in the phrase's beats, less what is left over: 6/8 is 3/4, and so is 7/8. Nothing when a
    // phrase can't have such a bar.
    std::optional<TimeSignature> InBeatsOf(TimeSignature phrase) const;

    bool operator==(const HostSignature&) const = default;
};
