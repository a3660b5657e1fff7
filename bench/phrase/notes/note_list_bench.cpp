#include "phrase/notes/note_list.h"

#include "framework/buffer.h"
#include "phrase/services.h"

#include <benchmark/benchmark.h>

#include <random>

namespace {

constexpr int note_count = 50000;

PhraseNoteList make_phrase()
{
    std::mt19937 random(1);
    PhraseNoteList list;
    list.length = note_count * 32;
    for (int i = 0; i < note_count; i++) {
        PhraseNoteEvent& event = list.events.Add({static_cast<int>(random() % list.length), 64});
        event.SetPitch(note_absolute, static_cast<int>(random() % 128));
    }
    return list;
}

class NoSink : public MidiEventSink {
public:
    void AddEvent(int tick, int, uint8_t, uint8_t, uint8_t) override { benchmark::DoNotOptimize(tick); }
    void RemoveControllerEvents(int8_t, int, int) override { }
};

}

static void SortNotes(benchmark::State& state)
{
    const PhraseNoteList phrase = make_phrase();
    for (auto _ : state) {
        state.PauseTiming();
        PhraseNoteList list = phrase;
        state.ResumeTiming();
        list.SortByStart();
    }
}
BENCHMARK(SortNotes)->Unit(benchmark::kMillisecond);

static void InsertNotesInOrder(benchmark::State& state)
{
    PhraseNoteList phrase = make_phrase();
    phrase.SortByStart();
    for (auto _ : state) {
        PhraseNoteList list;
        for (const PhraseNoteEvent& event : phrase.events)
            list.Insert(event);
        benchmark::DoNotOptimize(list.events.Data());
    }
}
BENCHMARK(InsertNotesInOrder)->Unit(benchmark::kMillisecond);

static void GroupNotes(benchmark::State& state)
{
    PhraseNoteList phrase = make_phrase();
    phrase.SortByStart();
    for (auto _ : state)
        benchmark::DoNotOptimize(phrase.GroupNotes(32).Count());
}
BENCHMARK(GroupNotes)->Unit(benchmark::kMillisecond);

static void StoreAndReadNotes(benchmark::State& state)
{
    const PhraseNoteList phrase = make_phrase();
    for (auto _ : state) {
        PBuffer buffer;
        phrase.Write(buffer);
        buffer.SetPosition(0);
        PhraseNoteList list;
        benchmark::DoNotOptimize(list.Read(buffer));
    }
}
BENCHMARK(StoreAndReadNotes)->Unit(benchmark::kMillisecond);

// A block of 64 frames is about one tick long.
static void PlayCurveBlock(benchmark::State& state)
{
    MIDICCCurve curve(7);
    for (int i = 0; i < 1000; i++)
        curve.InsertPointAt(i * 256, static_cast<float>(i % 3) / 2);
    MIDICCCurveList list;
    list.Add(curve);
    list.RenderSamples();
    NoSink sink;
    int tick = 1;
    for (auto _ : state) {
        list.EmitAll(0, tick, tick + 1, sink);
        tick = tick % 256000 + 1;
    }
}
BENCHMARK(PlayCurveBlock);
