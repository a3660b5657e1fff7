#pragma once

// The two ways to match the notes of a bass line with the pitches that it has to go through.

#include "framework/array.h"

// For more notes than pitches: joins neighbours, the shortest first, until `group_count` groups are left (at
// least 1). Gives each note the number of its group, from 0.
TArray<int> bass_group_merge(std::span<const int> lengths, int group_count);

// For more pitches than notes: `kept_count` (at least 1) of the indices below `count`, in order. The first
// is always among them.
TArray<int> bass_random_thinning(int kept_count, int count, rnd_context& random);
