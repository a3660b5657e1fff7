#pragma once

#include <cstdint>
#include <span>

// Hears what a Standard MIDI File says, event by event. Hooks that aren't overridden do nothing.
// Data bytes arrive as they stand in the file: in a damaged one they may be above 127.
class MidiFileHooks {
public:
    virtual ~MidiFileHooks() = default;

    int64_t Mf_tracktime = 0; // of the current event, in the file's ticks from the start of its track

    // `division` is the number of ticks in a quarter note. With bit 15 set, time counts video frames instead.
    virtual void Mf_fileheader(int format, int track_count, int division) { }
    virtual void Mf_trackstart() { }
    virtual void Mf_trackend() { } // not called for a track that is cut off

    // Channel messages. Channels count from 0.

    virtual void Mf_noteoff(int channel, int key, int velocity) { }
    virtual void Mf_noteon(int channel, int key, int velocity) { } // a velocity of 0 ends the note
    virtual void Mf_keypressure(int channel, int key, int pressure) { }
    virtual void Mf_controller(int channel, int number, int value) { }
    virtual void Mf_programchange(int channel, int program) { }
    virtual void Mf_channelpressure(int channel, int pressure) { }
    virtual void Mf_pitchwheel(int channel, int low_bits, int high_bits) { } // 7 bits each

    // Messages of any length. They are valid during the call only.

    virtual void Mf_sysexmessage(std::span<const uint8_t> message) { } // begins with 0xF0
    virtual void Mf_escapedbytes(std::span<const uint8_t> message) { }
    virtual void Mf_textevent(int type, std::span<const uint8_t> text) { }
    virtual void Mf_sequencerspecific(std::span<const uint8_t> message) { }
    virtual void Mf_othermeta(int type, std::span<const uint8_t> message) { }

    // Other meta events

    virtual void Mf_sequencenumber(int number) { }
    virtual void Mf_endoftrack() { } // the length of the track decides where it ends, not this
    virtual void Mf_settempo(int microseconds_per_quarter) { }
    virtual void Mf_smpteoffset(int hours, int minutes, int seconds, int frames, int hundredths) { }
    virtual void Mf_timesignature(int numerator, int exponent, int clocks_per_click, int notes32_per_quarter)
    {
    }
    virtual void Mf_keysignature(int sharps, int is_minor) { } // flats are negative: 255 is one flat

    virtual void Mf_reporterror(const char* text) { }
};

// Reads a whole file that lies in memory. Any bytes will do: what can be understood is reported, and what is
// wrong with the rest.
void mfread(std::span<const uint8_t> file, MidiFileHooks& hooks);
