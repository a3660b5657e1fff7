#include "song/song_feed.h"
#include "tests/song/track_text.h"

#include <benchmark/benchmark.h>

namespace {

// Chords of three notes in eighths, as a MIDI file has them.
std::shared_ptr<PhraseInstance> make_plain_notes(int count)
{
    auto instance = std::make_shared<PhraseInstance>();
    PhraseNoteList& notes = instance->def.notes;
    for (int i = 0; i < count; i++) {
        PhraseNoteEvent& event = notes.events.Add({i / 3 * 128, 100 + i % 7 * 20});
        event.SetPitch(note_absolute, 48 + i * 5 % 37);
        event.level = static_cast<uint8_t>(40 + i % 80);
    }
    notes.length = count / 3 * 128;
    instance->def.length = notes.length;
    instance->length = notes.length;
    return instance;
}

void add_bars(Song& song, int count)
{
    SongFragment* line = song.Root().AddChild(make_fragment())->AddChild(make_fragment());
    for (int i = 0; i < count; i++)
        line->AddChild(make_fragment(1024))->chord = chord_on(i * 5 % 12);
    song.MarkStructureChanged();
}

}

// What follows an edit, until the audio thread has the new notes.
static void RenderPlainNotesAgain(benchmark::State& state)
{
    Transforms transforms;
    auto song = std::make_shared<Song>();
    int count = static_cast<int>(state.range(0));
    add_bars(*song, count / 24 + 1);
    Track* track = song->AddTrack(std::make_unique<Track>(song.get(), -1, nullptr));
    track->AddPhraseInstance(make_plain_notes(count), 0);
    SongFeed feed;
    feed.SetSong(song);
    for (auto _ : state) {
        SongEdit edit(*song);
        song->MarkStructureChanged();
    }
    state.counters["events"] = static_cast<double>(track->GetEvents()->Events().size());
}
BENCHMARK(RenderPlainNotesAgain)->Arg(2000)->Arg(50000)->Unit(benchmark::kMicrosecond);

static void RenderOverlappingPhrasesAgain(benchmark::State& state)
{
    Transforms transforms;
    auto song = std::make_shared<Song>();
    int count = static_cast<int>(state.range(0));
    add_bars(*song, count / 24 + 1);
    Track* track = song->AddTrack(std::make_unique<Track>(song.get(), -1, nullptr));
    for (int i = 0; i < 4; i++)
        track->AddPhraseInstance(make_plain_notes(count/4), 0);
    SongFeed feed;
    feed.SetSong(song);
    for (auto _ : state) {
        SongEdit edit(*song);
        track->InvalidateAll();
    }
}
BENCHMARK(RenderOverlappingPhrasesAgain)->Arg(2000)->Arg(50000)->Unit(benchmark::kMicrosecond);
