#pragma once

#include "framework/string.h"
#include "music/ticks.h"

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

class Song;

// A note of a MIDI file that is imported, in the file's ticks.
struct midi_import_event {
    int64_t time; // from the start of its track
    int32_t length; // 0 when the file never ends the note
    uint8_t key;
    uint8_t velocity;
    uint16_t track; // its index in MidiFileImport::tracks
};

// What one channel plays under one track name.
struct PMIDITrackInfo {
    int channel = 0; // 0 to 15
    int program = -1; // the first one; -1 = none
    PString name;
    std::span<const midi_import_event> events; // in the order of the file; the MidiFileImport owns them
};

// The contents of a Standard MIDI File in memory: its notes by track and channel, its tempos, metres and
// markers. It collects what `mfread` reports, and can build a song that plays the file as it is.
class MidiFileImport {
public:
    enum class Tracks {
        joined, // those of one name share a record for each channel
        separate, // each has its own, also when it only moves controllers
    };

    MidiFileImport() = default; // holds nothing

    // These read a file. Any bytes will do: what is wrong with them is told in `errors`.
    explicit MidiFileImport(const PString& path, Tracks grouping = Tracks::joined);
    explicit MidiFileImport(std::span<const uint8_t> file, Tracks grouping = Tracks::joined);
    MidiFileImport(MidiFileImport&&) = default;
    MidiFileImport& operator=(MidiFileImport&&) = default;

    int division = 0; // the file's ticks in a quarter note; 0 or less when no song can be made from it
    float tempo = 120; // the last one
    int numerator = 4; // as they stand in the file: they may be no valid time signature
    int denominator = 4;
    std::vector<PMIDITrackInfo> tracks;

    struct time_change {
        int64_t time;
        float tempo = 0; // 0 = as before, like 0/0
        TimeSignature time_signature = {};
    };
    std::vector<time_change> time_changes; // in the order of the file, as are the markers

    struct marker_event {
        int64_t time;
        PString text;
    };
    std::vector<marker_event> markers;

    PString errors; // for the user, a line for each

    // A track for each record, and a section for each stretch with a tempo or a metre of its own. Null when
    // the file is no MIDI file.
    std::shared_ptr<Song> BuildSong() const;

    // At most the length of the longest song.
    int ToSongTicks(int64_t file_ticks) const;

private:
    int SongLength() const;

    std::vector<midi_import_event> notes_;
};
