#include "context/file_player.h"

#include "framework/buffer.h"
#include "framework/fourcc.h"
#include "song/midi_file_import.h"
#include "song/renderer_manager.h"
#include "song/song_renderer.h"

#include <algorithm>

namespace {

constexpr uint32_t state_tag = fourcc("QvMF");
constexpr uint8_t note_on = 0x90;
constexpr uint8_t note_off = 0x80;
constexpr uint8_t program_change = 0xC0;

std::vector<TrackEvents::Event> read_events(const PMIDITrackInfo& track, const MidiFileImport& file)
{
    std::vector<TrackEvents::Event> events;
    if (track.program >= 0)
        events.push_back({.status = program_change, .key = static_cast<uint8_t>(track.program)});
    for (const midi_import_event& note : track.events) {
        int start = file.ToSongTicks(note.time);
        int end = std::max(file.ToSongTicks(note.time + note.length), start + 1);
        events.push_back({start, end - start, note_on, note.key, note.velocity});
        events.push_back({.tick = end, .status = note_off, .key = note.key, .value = note.velocity});
    }
    // Where one note ends and the next one begins, the end comes first.
    std::ranges::stable_sort(events, {},
        [](const TrackEvents::Event& event) { return std::pair(event.tick, event.status != note_off); });
    return events;
}

std::unique_ptr<PublishedSong> make_song(const MidiFileImport& file)
{
    auto song = std::make_unique<PublishedSong>();
    for (const PMIDITrackInfo& track : file.tracks) {
        if (track.events.empty())
            continue;
        auto events = std::make_shared<const TrackEvents>(read_events(track, file));
        song->length = std::max(song->length, events->Events().back().tick);
        song->tracks.push_back({.channel = track.channel, .events = std::move(events)});
    }
    // Hosts count quarter notes, whatever the metre.
    song->tempo_map = TempoMap(
        {{.length = song->length, .tempo = file.tempo, .follows_host = true, .time_signature = {4, 4}}},
        TempoMap::default_sample_rate);
    return song;
}

}

FilePlayer::FilePlayer(RTSongRendererManager& manager)
    : renderer_(std::make_shared<RTSongRenderer>(nullptr, false))
{
    manager.AddRenderer(renderer_, this);
}

FilePlayer::~FilePlayer() = default;

bool FilePlayer::Play(std::span<const uint8_t> file)
{
    auto song = std::make_unique<PublishedSong>();
    if (!file.empty()) {
        MidiFileImport import(file);
        if (import.division > 0)
            song = make_song(import);
        if (song->tracks.empty())
            return false;
    }
    std::lock_guard guard(mutex_);
    renderer_->Publish(std::move(song));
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
