#pragma once

#include "framework/string.h"

#include <memory>

struct LoadedPluginInfo;
struct LoadedSoundFont;

// What plays a track's notes: a MIDI channel of the host, a program of a SoundFont, or audio. A plain value:
// a copy plays on the same channel, and shares a loaded SoundFont, which stays loaded as long as somebody has
// it.
struct Instrument {
    enum Kind { midi = 0, sound_font = 2, audio = 3 }; // midi goes to the host
    static constexpr int percussion_function = 8;

    // A SoundFont on one of these ports plays on a channel that is kept for previews: 31 on the first port,
    // down to 26 on the last.
    static constexpr int first_preview_port = static_cast<int>(0xFFFF1001);
    static constexpr int last_preview_port = static_cast<int>(0xFFFF1006);

    static Instrument Host(); // sends its MIDI to the music host

    PString name;
    Kind kind = midi;
    int function = 0; // bits
    int program = -1; // these three are -1 for none
    int bank_msb = -1;
    int bank_lsb = -1;

    int channel = 0; // 0 to 15; SoundFonts have 32 of them
    int port = -1; // of the host's MIDI output; -1 = the only one

    PString file_path; // of the SoundFont
    std::shared_ptr<LoadedSoundFont> loaded_sound_font; // null: not loaded, the instrument stays silent

    // Copies the other instrument, but keeps its own channel and port. Loads a SoundFont when nobody
    // has it yet, and selects the program there.
    void Assign(const Instrument& source);

    // The plug-in that plays it, if one is loaded: see InstrumentManager.
    const LoadedPluginInfo* GetLoadedPlugin() const;
};
