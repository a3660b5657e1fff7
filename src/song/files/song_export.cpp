// Songs as Standard MIDI Files: a track about the song as a whole, then one for each of its tracks.

#include "song/files/midi_file_writer.h"
#include "song/playback/host_state.h"
#include "song/playback/published_song.h"
#include "song/song.h"
#include "song/tracks/track.h"

#include <algorithm>
#include <array>
#include <bit>

namespace {

constexpr int file_ticks_per_quarter = 96;

// The last tick of the file that doesn't lie behind it. The song's ticks are rounded down themselves: a
// triplet at 85 belongs to tick 32, which an import puts there again.
int to_file_ticks(int song_tick)
{
    return (song_tick * 3 + 2) / 8;
}

// Writes events by their times from the start of the track.
class TrackWriter {
public:
    explicit TrackWriter(PBuffer& file) : file_(file) { }

    void WriteMeta(int time, uint8_t type, std::span<const uint8_t> data)
    {
        smf_write_meta_event(file_, Advance(time), type, data);
    }
    void WriteText(int time, uint8_t type, std::string_view text)
    {
        WriteMeta(time, type, {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    }
    void WriteMessage(int time, uint8_t status, int channel, std::span<const uint8_t> data)
    {
        smf_write_channel_event(file_, Advance(time), status, channel, data);
    }

private:
    int Advance(int time) { return time - std::exchange(last_time_, time); }

    PBuffer& file_;
    int last_time_ = 0;
};

// The song as a whole

enum MetaEvent : uint8_t { track_name = 0x03, marker = 0x06, set_tempo = 0x51, time_signature = 0x58 };

void write_tempo(TrackWriter& track, int time, float tempo)
{
    constexpr double slowest = 0xFFFFFF; // microseconds in a quarter note
    auto duration = static_cast<uint32_t>(std::clamp(60'000'000.0 / tempo, 1.0, slowest));
    const uint8_t data[] = {static_cast<uint8_t>(duration >> 16), static_cast<uint8_t>(duration >> 8),
        static_cast<uint8_t>(duration)};
    track.WriteMeta(time, set_tempo, data);
}

void write_time_signature(TrackWriter& track, int time, TimeSignature signature)
{
    constexpr uint8_t clocks_per_click = 24;
    constexpr uint8_t notes32_per_quarter = 8;
    const uint8_t data[] = {static_cast<uint8_t>(signature.numerator),
        static_cast<uint8_t>(std::countr_zero(signature.denominator)), clocks_per_click, notes32_per_quarter};
    track.WriteMeta(time, time_signature, data);
}

void write_chord(TrackWriter& track, int time, const SongFragment& section)
{
    constexpr size_t longest_text = 127;
    Scale scale = section.GetScale();
    PString name =
        section.GetChord().FormatName(section.GetChordSpelling(), &scale, {.octave = true, .unicode = false});
    track.WriteText(time, marker, name.View().substr(0, longest_text));
}

void write_song_events(PBuffer& file, Song& song)
{
    SongFragment& root = song.Root();
    float tempo = root.GetTempo();
    TimeSignature signature = root.GetTimeSignature();
    TrackWriter track(file);
    track.WriteText(0, track_name, song.Title());
    write_time_signature(track, 0, signature);
    write_tempo(track, 0, tempo);
    for (const SongFragment* section :
        root.CollectByDepth(SongFragment::section_depth, SongFragment::Placeholders::included)) {
        int time = to_file_ticks(section->start);
        if (section->GetTempo() != tempo) {
            tempo = section->GetTempo();
            write_tempo(track, time, tempo);
        }
        if (section->GetTimeSignature() != signature) {
            signature = section->GetTimeSignature();
            write_time_signature(track, time, signature);
        }
        if (export_chords_as_markers)
            write_chord(track, time, *section);
    }
}

// The tracks

constexpr uint8_t note_off = 0x80;
constexpr uint8_t note_on = 0x90;

// What a track plays, in the time of the file. That is coarser than the song's, but every note keeps a
// length: many programs drop notes without one.
class TrackMessages {
public:
    void Add(const MidiEventList::Event& event);
    void EndNotes(int song_tick);
    void Write(TrackWriter& track, int channel);

private:
    struct Message {
        int time;
        uint8_t status;
        uint8_t data1;
        uint8_t data2;
    };
    struct Key {
        bool sounds = false;
        int start = 0; // in song ticks
        int end_message = -1;
    };

    void StartNote(const MidiEventList::Event& event);
    void EndNote(int key, int song_tick, uint8_t velocity);

    std::vector<Message> messages_;
    std::array<Key, 128> keys_;
};

void TrackMessages::Add(const MidiEventList::Event& event)
{
    if (event.status == note_on)
        StartNote(event);
    else if (event.status == note_off)
        EndNote(event.key, event.tick, event.value);
    else
        messages_.push_back({to_file_ticks(event.tick), event.status, event.key, event.value});
}

void TrackMessages::StartNote(const MidiEventList::Event& event)
{
    Key& key = keys_[event.key];
    if (key.sounds && key.start == event.tick)
        return;
    EndNote(event.key, event.tick, event.value);
    int time = to_file_ticks(event.tick);
    if (key.end_message >= 0)
        messages_[key.end_message].time = std::min(messages_[key.end_message].time, time);
    messages_.push_back({time, note_on, event.key, event.value});
    key.sounds = true;
    key.start = event.tick;
}

void TrackMessages::EndNote(int note, int song_tick, uint8_t velocity)
{
    Key& key = keys_[note];
    if (!std::exchange(key.sounds, false))
        return;
    int time = std::max(to_file_ticks(song_tick), to_file_ticks(key.start) + 1);
    key.end_message = static_cast<int>(messages_.size());
    messages_.push_back({time, note_off, static_cast<uint8_t>(note), velocity});
}

void TrackMessages::EndNotes(int song_tick)
{
    for (int note = 0; note < std::ssize(keys_); note++)
        EndNote(note, song_tick, 0);
}

void TrackMessages::Write(TrackWriter& track, int channel)
{
    std::ranges::stable_sort(messages_, {}, &Message::time);
    for (const Message& message : messages_) {
        bool has_one_byte = message.status == 0xC0 || message.status == 0xD0; // program, channel pressure
        const uint8_t data[] = {message.data1, message.data2};
        track.WriteMessage(
            message.time, message.status, channel, std::span(data).first(has_one_byte ? 1 : 2));
    }
}

void write_track_events(PBuffer& file, Track& track, int song_length)
{
    if (track.IsMuted() || track.index == Track::never_muted_by_solo)
        return;
    TrackMessages messages;
    for (const MidiEventList::Event& event : track.GetEvents()->Events()) {
        if (event.tick < song_length)
            messages.Add(event);
    }
    messages.EndNotes(song_length - 1);

    TrackWriter writer(file);
    writer.WriteText(0, track_name, track.GetDisplayName());
    messages.Write(writer, track.instrument.channel);
}

// The file

void write_midi_file(PBuffer& file, Song& song)
{
    constexpr uint8_t format = 1;
    int track_count = song.Tracks().Count() + 1;
    file.WriteBytes("MThd", 4);
    file.WriteBytes(std::to_array<uint8_t>({0, 0, 0, 6, 0, format, static_cast<uint8_t>(track_count >> 8),
        static_cast<uint8_t>(track_count), 0, file_ticks_per_quarter}));
    auto write_track = [&](auto write_events) {
        smf_write_track(file, [&] {
            write_events();
            return 0;
        });
    };
    write_track([&] { write_song_events(file, song); });
    for (Track* track : song.Tracks())
        write_track([&] { write_track_events(file, *track, song.Root().length); });
}

}

int Song::ExportMidiFile(const PString& path)
{
    PBuffer file;
    {
        std::lock_guard guard(mutex_); // not while the disk works
        ApplyPendingChanges();
        write_midi_file(file, *this);
    }
    return file.WriteFile(path);
}
