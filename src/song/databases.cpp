#include "song/databases.h"

#include "framework/threads/process_wide.h"
#include "generators/generators.h"
#include "music/libraries.h"
#include "song/files/audio_file.h"
#include "song/files/dropped_file_cache.h"
#include "song/instruments/instrument_library.h"
#include "transforms/transforms.h"

#include <optional>

namespace {

struct Databases {
    explicit Databases(const PString& data_folder)
        : music(data_folder), instruments(data_folder + "/DB"), generators(data_folder + "/DB")
    {
        instrument_library = &instruments;
        audio_services = &audio;
    }
    ~Databases()
    {
        instrument_library = nullptr;
        audio_services = &no_audio;
    }

    MusicLibraries music;
    InstrumentDB instruments;
    Transforms transforms;
    Generators generators;
    SongAudio audio;
    ProcessWide<DroppedMidiFile>::User dropped_file;
};

std::mutex users_lock;
int user_count = 0;
std::optional<Databases> databases;

}

void load_databases(const PString& data_folder)
{
    std::lock_guard guard(users_lock);
    if (user_count++ == 0)
        databases.emplace(data_folder);
}

void release_databases()
{
    std::lock_guard guard(users_lock);
    if (--user_count == 0)
        databases.reset();
}
