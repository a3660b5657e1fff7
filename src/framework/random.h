#pragma once

#include <cstdint>
#include <span>

class PBuffer;

// The state of one generator of random numbers (xoroshiro128+). The same state gives the same numbers again:
// whatever must come out identically later keeps its own and stores it.
struct rnd_context {
    uint64_t s0 = 0x12345678ABCDEF01;
    uint64_t s1 = 0xBABEFACE12345678;

    bool operator==(const rnd_context&) const = default;

    // The next 64 random bits.
    uint64_t Next();

    // A state that nobody had before, made from the clock and two draws of the program's generator.
    void SeedFromTime();

    void Write(PBuffer& target) const;
    void Read(PBuffer& source);
};

// The program's own generator serves whoever keeps no state. It starts alike in every run; threads that use
// it at once only change which numbers each of them gets.
uint32_t rnd_u32();
uint64_t rnd_u64();

// Reading and setting the program generator's state, to repeat an operation with the same numbers.
rnd_context global_random_state();
void set_global_random_state(const rnd_context& state);

// From 0 to just below 1. Here and below, null = the program's generator.
float rnd_float(rnd_context* random = nullptr);

// The fraction that picks an element: as above, but the program's generator gives it in steps of 1/32768.
float rnd_pick_fraction(rnd_context* random);

// An index below `count`, which is at least 1. Draws above 0.999 give the last one.
int random_index(int count, rnd_context* random);

// The same for a fraction that the caller has drawn. Here all above 0.99 give the last index.
int random_index_from_float(int count, float fraction);

// An index drawn in proportion to the weights. 0, and no draw, when they add up to 0.
int weighted_random_index(std::span<const float> weights, rnd_context* random);

// Evenly spread over `spread` * `maximum` around `center`, then clamped to 0 and `maximum`.
float rnd_float_around(float center, float spread, float maximum);
