#include "song/databases.h"

#include "music/libraries.h"

#include <optional>

namespace {

std::mutex users_lock;
int user_count = 0;
std::optional<MusicLibraries> music_libraries;

}

void load_databases(const PString& data_folder)
{
    std::lock_guard guard(users_lock);
    if (user_count++ == 0)
        music_libraries.emplace(data_folder);
}

void release_databases()
{
    std::lock_guard guard(users_lock);
    if (--user_count == 0)
        music_libraries.reset();
}
