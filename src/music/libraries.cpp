#include "music/libraries.h"

#include "framework/buffer.h"
#include "framework/file.h"

static PString library_folder(const PString& data_folder)
{
    return data_folder + "/DB";
}

MusicLibraries::MusicLibraries(const PString& data_folder)
{
    PString folder = library_folder(data_folder);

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

int install_libraries(const PString& shipped_folder, const PString& data_folder)
{
    PString folder = library_folder(data_folder);
    PFile source(library_folder(shipped_folder));
    if (!source.IsFolder() || make_directories(folder) != 0)
        return -1;
    int result = 0;
    TObjectList<PString*> shipped;
    source.ListFiles(shipped);
    for (const PString* path : shipped) {
        PString copy = folder + "/" + path->GetFileName();
        if (platform::path_info(copy.CStr()).exists)
            continue;
        PBuffer content;
        if (content.ReadFile(*path) != 0 || write_file_utf8(copy, content.Data(), content.Size()) < 0)
            result = -1;
    }
    return result;
}
