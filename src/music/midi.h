#pragma once

#include <cstdint>

// The numbers of MIDI.
namespace midi {

// What a message is: the high four bits of its status byte. The low four are the channel.
constexpr uint8_t note_off = 0x80;
constexpr uint8_t note_on = 0x90;
constexpr uint8_t key_pressure = 0xA0;
constexpr uint8_t control_change = 0xB0;
constexpr uint8_t program_change = 0xC0;
constexpr uint8_t channel_pressure = 0xD0;
constexpr uint8_t pitch_bend = 0xE0;

constexpr uint8_t kind_of(uint8_t status)
{
    return status & 0xF0;
}

// The others have two.
constexpr bool has_one_data_byte(uint8_t status)
{
    return kind_of(status) == program_change || kind_of(status) == channel_pressure;
}

constexpr int percussion_channel = 9; // of General MIDI, counted from 0

}
