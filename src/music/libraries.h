#pragma once

#include "music/chords/chord_library.h"
#include "music/progressions/progression_library.h"
#include "music/scales/scale_library.h"

// The chords, scales and progressions of a data folder: the files of its folder "DB", with the user's own
// chords and scales. While this lives, `chord_library`, `scale_library` and `progression_library` lead to
// them; there is one at a time. For a file that is missing there, as on a full disk, or can't be read, the
// one that we ship serves. Records that make no sense leave the libraries shorter.
class MusicLibraries {
public:
    explicit MusicLibraries(const PString& data_folder);

    // Saves what has changed.
    ~MusicLibraries();

    MusicLibraries(const MusicLibraries&) = delete;
    MusicLibraries& operator=(const MusicLibraries&) = delete;

private:
    ChordDB chords_;
    ScaleDB scales_;
    ChordProgressionDB progressions_;
};

// Gives the user a copy of every library that we ship and that his data folder lacks. A file that is there
// stays as it is, for he may have changed it; one that he has deleted comes back.
// 0, or -1 when a file could not be written.
int install_libraries(const PString& data_folder);
