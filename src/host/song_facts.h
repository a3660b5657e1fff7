#pragma once

#include <cstdint>
#include <span>

// What a transport should know of a MIDI file that it plays. A file that says nothing is in 4/4 with 120
// quarter notes a minute.
struct SongFacts {
    double tempo = 120; // at the beginning, as is the time signature
    int numerator = 4;
    int denominator = 4;
    double length = 0; // in quarter notes, up to the end of the last note
};

SongFacts read_song_facts(std::span<const uint8_t> file);
