#pragma once

#include "framework/array.h"
#include "framework/random.h"

// The form of a melody: which motifs are played in which order, and for how many beats.
struct MelodyForm {
    // Where there are fewer melodies than rhythms, or the other way round, how those few come again
    enum class Repetition { in_turn, each_twice, at_random };

    struct Request {
        int melody_count; // how many different ones: 1 or more, like the rhythms
        int rhythm_count;
        Repetition repetition;
        int beats; // of the whole melody
        int beats_per_bar;
    };

    struct Part {
        int melody_motif; // numbered from 1
        int rhythm_motif;
        int beats = 0;

        bool operator==(const Part&) const = default;
    };

    int motif_count = 0;
    int motif_beats = 0; // all motifs are equally long
    TArray<Part> parts{}; // they never last longer than the melody, but may end up to a bar before it

    static MelodyForm Draw(const Request& request, rnd_context& random);
};
