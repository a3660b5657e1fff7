#include "context/file_player.h"

#include "framework/buffer.h"
#include "framework/fourcc.h"
#include "song/files/midi_file_contents.h"
#include "song/playback/renderer_manager.h"
#include "song/playback/song_renderer.h"
#include "song/song.h"

#include <algorithm>

namespace {

constexpr uint32_t state_tag = fourcc("QvMF");

// Null when there are no notes in the file.
std::shared_ptr<Song> read_song(std::span<const uint8_t> file)
{
    MidiFileImport import(file);
    if (std::ranges::all_of(
            import.tracks, &std::span<const midi_import_event>::empty, &PMIDITrackInfo::events))
        return nullptr;
    import.time_changes.clear(); // the host says how fast it goes
    import.numerator = import.denominator = 4; // and counts quarter notes, whatever the metre
    std::shared_ptr<Song> song = import.BuildSong();
    if (!song)
        return nullptr;
    SongEdit edit(*song);
    song->Root().tempo = SongFragment::follow_host_tempo;
    song->MarkTempoChanged();
    return song;
}

}

FilePlayer::FilePlayer(RTSongRendererManager& manager)
    : renderer_(std::make_shared<RTSongRenderer>(nullptr, RTSongRenderer::Role::main_song))
{
    manager.AddRenderer(renderer_, this);
}

FilePlayer::~FilePlayer() = default;

bool FilePlayer::Play(std::span<const uint8_t> file)
{
    std::shared_ptr<Song> song = read_song(file);
    if (!song && !file.empty())
        return false;
    std::lock_guard guard(mutex_);
    renderer_->SetSong(std::move(song));
    file_.assign(file.begin(), file.end());
    return true;
}

void FilePlayer::Serialize(PBuffer& out)
{
    std::lock_guard guard(mutex_);
    out.WriteUInt32(state_tag);
    out.WriteBytes(file_);
}

bool FilePlayer::Unserialize(PBuffer& in)
{
    return in.ReadUInt32() == state_tag && Play(in.ReadSpan(in.Remaining()));
}

bool FilePlayer::DropFile(const PString& path)
{
    PBuffer file;
    return file.ReadFile(path) == 0 && Play(file.Bytes());
}
