#pragma once

#include "framework/random.h"

// A number from 0 to just below `count`, by one draw. Unlike random_index it gives all the same chance.
inline int draw_below(int count, rnd_context& random)
{
    return static_cast<int>(rnd_float(&random) * static_cast<float>(count));
}

// The state of another generator, by two draws. Null is the program's generator.
inline rnd_context draw_seed(rnd_context* random)
{
    rnd_context seed;
    seed.s0 = random ? random->Next() : rnd_u64();
    seed.s1 = random ? random->Next() : rnd_u64();
    return seed;
}
