#include "song/databases.h"

#include "music/libraries.h"
#include "song/audio_file.h"

#include <optional>

namespace {

std::mutex users_lock;
int user_count = 0;
std::optional<MusicLibraries> music_libraries;
SongAudio song_audio;

}

void load_databases(const PString& data_folder)
{
    std::lock_guard guard(users_lock);
    if (user_count++ > 0)
        return;
    audio_services = &song_audio;
    music_libraries.emplace(data_folder);
}

void release_databases()
{
    std::lock_guard guard(users_lock);
    if (--user_count > 0)
        return;
    music_libraries.reset();
    audio_services = &no_audio;
}
