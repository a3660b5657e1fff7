#include "music/libraries.h"

#include "framework/embedded_files.h"
#include "framework/file.h"

extern const EmbeddedFiles music_files; // all of data/

MusicLibraries::MusicLibraries(const PString& data_folder)
{
    PString folder = data_folder + "/DB";

    chords_.UseFile(folder + "/UserChords.vzCHRD");
    chords_.LoadFolder(folder, "*.vzCHRD");
    chord_library = &chords_;

    scales_.UseFile(folder + "/UserScales.vzSCAL");
    scales_.LoadFolder(folder, "*.vzSCAL");
    scale_library = &scales_;
    for (const char* name : {"Major", "Minor"}) {
        if (!scales_.FindItem(name))
            scales_.AddScale(Scale::FromName(name));
    }

    // Their chords are named by the chord library.
    progressions_.UseFolder(folder, "vzCHPR");
    progressions_.LoadFolder(folder, "*.vzCHPR");
    progression_library = &progressions_;
}

MusicLibraries::~MusicLibraries()
{
    chord_library = nullptr;
    scale_library = nullptr;
    progression_library = nullptr;
}

int install_libraries(const PString& data_folder)
{
    int result = 0;
    for (const EmbeddedFile& file : music_files) {
        PString copy = data_folder + "/" + file.name;
        if (platform::path_info(copy.CStr()).exists)
            continue;
        if (make_directories(copy.GetDirectory()) != 0
            || write_file_utf8(copy, file.begin, static_cast<int>(file.Bytes().size())) < 0)
            result = -1;
    }
    return result;
}
