#pragma once

#include <array>
#include <cstdint>

// How exact each MIDI controller is. Above 0: 14 bits, and the low seven go to the controller that many
// numbers higher. 0: 7 bits. Below 0: no controller of its own (low halves, parameter numbers, channel
// modes).
constexpr std::array<int8_t, 128> midi_cc_flags = [] {
    std::array<int8_t, 128> flags;
    flags.fill(-128);
    for (int controller = 0; controller < 98; controller++) {
        if (controller < 32 || (controller >= 70 && controller < 80))
            flags[controller] = 32;
        else if (controller >= 64)
            flags[controller] = 0;
    }
    return flags;
}();
