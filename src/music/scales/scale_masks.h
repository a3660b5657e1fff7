#pragma once

#include "music/pitch_class.h"

#include <initializer_list>

// The notes of well-known scales on C, as masks: see pitch_class.h.
namespace scale_masks {

consteval int notes_mask(std::initializer_list<int> notes)
{
    int mask = 0;
    for (int note : notes)
        mask |= pitch_class_bit(note);
    return mask;
}

constexpr int ionian = notes_mask({0, 2, 4, 5, 7, 9, 11});
constexpr int dorian = notes_mask({0, 2, 3, 5, 7, 9, 10});
constexpr int phrygian = notes_mask({0, 1, 3, 5, 7, 8, 10});
constexpr int lydian = notes_mask({0, 2, 4, 6, 7, 9, 11});
constexpr int mixolydian = notes_mask({0, 2, 4, 5, 7, 9, 10});
constexpr int aeolian = notes_mask({0, 2, 3, 5, 7, 8, 10});
constexpr int locrian = notes_mask({0, 1, 3, 5, 6, 8, 10});
constexpr int harmonic_major = notes_mask({0, 2, 4, 5, 7, 8, 11});
constexpr int harmonic_minor = notes_mask({0, 2, 3, 5, 7, 8, 11});
constexpr int melodic_major = notes_mask({0, 2, 4, 5, 7, 8, 10});
constexpr int melodic_minor = notes_mask({0, 2, 3, 5, 7, 9, 11});

}
