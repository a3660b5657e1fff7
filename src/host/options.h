#pragma once

#include <span>
#include <string>

// What the user wants of quorvane-host.
struct HostOptions {
    std::string plugin; // "" = our own
    std::string song; // a MIDI file to drop on the plug-in

    // The transport. Positions are in quarter notes.
    double tempo = 0; // 0 = the song's, as is the time signature
    int numerator = 0;
    int denominator = 0;
    double loop_start = 0;
    double loop_end = 0; // no loop when it doesn't lie behind the start
    double start = 0;

    int sample_rate = 48000;
    int block_size = 512;

    std::string state; // a file for the plug-in at the start
    std::string saved_state; // where to write its state at the end

    std::string rendered_file; // "" = open a window and play
    double seconds = 8; // of the rendering
};

// False when there is something that can't be understood: `error` says what.
bool read_options(std::span<const char* const> arguments, HostOptions& options, std::string& error);
