#include "song/files/dropped_file_cache.h"

#include "framework/threads/process_wide.h"

std::shared_ptr<Song> load_dropped_midi_file(const PString& path, ImportHarmony harmony)
{
    return ProcessWide<DroppedMidiFile>::Instance().Load(path, harmony);
}

std::shared_ptr<Song> DroppedMidiFile::Load(const PString& path, ImportHarmony harmony)
{
    std::lock_guard guard(mutex_);
    platform::PathInfo version = platform::path_info(path.CStr());
    if (!content_ || path_ != path || version_ != version) {
        songs_[0] = nullptr;
        songs_[1] = nullptr;
        path_ = path;
        version_ = version;
        if (!content_.emplace().ReadMidiFile(path).IsEmpty()) {
            content_.reset();
            return nullptr;
        }
    }
    std::shared_ptr<Song>& song = songs_[static_cast<int>(harmony)];
    if (!song)
        song = content_->BuildSong(harmony);
    return song;
}
