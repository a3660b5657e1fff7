#pragma once

#include "platform/files.h"
#include "song/files/dropped_file.h"

#include <mutex>
#include <optional>

// The song of a dropped MIDI file, or null when it can't be read. Analysed, its melodies follow the chords
// and the scale of the file. An unchanged file gives the same song again: so leave the song as it is. Any
// thread may ask.
std::shared_ptr<Song> load_dropped_midi_file(const PString& path, bool analyse = false);

// The last of them. The process has one, as long as there are libraries: see ProcessWide.
class DroppedMidiFile {
public:
    std::shared_ptr<Song> Load(const PString& path, bool analyse);

private:
    std::mutex mutex_;
    PString path_;
    platform::PathInfo version_;
    std::optional<MidiImportContext> content_;
    std::shared_ptr<Song> songs_[2]; // as it is, and analysed
};
