#pragma once

#include "platform/files.h"
#include "song/files/dropped_file.h"

#include <mutex>
#include <optional>

// The song of a dropped MIDI file, or null when it can't be read. Asking again for an unchanged file gives
// the same Song object, so don't edit it. Any thread may ask.
std::shared_ptr<Song> load_dropped_midi_file(
    const PString& path, ImportHarmony harmony = ImportHarmony::none);

// Remembers the file that was dropped last and its songs, so that it is read only once. The process has one
// while the libraries are loaded: see ProcessWide.
class DroppedMidiFile {
public:
    std::shared_ptr<Song> Load(const PString& path, ImportHarmony harmony);

private:
    std::mutex mutex_;
    PString path_;
    platform::PathInfo version_;
    std::optional<MidiImportContext> content_;
    std::shared_ptr<Song> songs_[2]; // by ImportHarmony
};
