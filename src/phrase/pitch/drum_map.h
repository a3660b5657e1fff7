#pragma once

#include "framework/array.h"
#include "framework/string.h"

#include <cstdint>

// One sound of a drum kit
struct drumpreset {
    PString name; // words such as "Closed Hi-Hat"
    int16_t note = 0;
    bool enabled = true;
};

// Which MIDI note plays which drum of an instrument.
struct drummap {
    PString name;
    TArray<drumpreset> presets;

    // The first enabled one on that note, or null.
    const drumpreset* FindByNote(int note) const;

    // The drum of that name, however it is spelled or abbreviated, or null: "Bass Drum 1" finds "BD1".
    const drumpreset* FindByName(const PString& drum_name) const;
};
