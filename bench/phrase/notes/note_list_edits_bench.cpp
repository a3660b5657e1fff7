#include "phrase/notes/note_list.h"
#include "phrase/rhythm/beat_timing.h"
#include "phrase/rhythm/rhythm_options.h"

#include <benchmark/benchmark.h>

#include <random>

// 50,000 notes: chords of two on every sixteenth note, played a little off the grid.
static PhraseNoteList make_long_phrase()
{
    std::mt19937 random(1);
    PhraseNoteList list;
    for (int i = 0; i < 50000; i++) {
        int offset = static_cast<int>(random() % 17) - 8;
        PhraseNoteEvent& event = list.events.Add({i / 2 * 64 + 8 + offset, 64});
        event.timing_offset = offset;
        event.SetPitch(note_absolute, static_cast<int>(40 + random() % 40));
        event.note = event.pitch_index;
    }
    list.length = 25000 * 64;
    list.SortByStart();
    return list;
}

template <typename Edit> static void measure(benchmark::State& state, Edit edit)
{
    const PhraseNoteList phrase = make_long_phrase();
    for (auto _ : state) {
        state.PauseTiming();
        PhraseNoteList list = phrase;
        state.ResumeTiming();
        edit(list);
    }
}

static void Quantize(benchmark::State& state)
{
    measure(state, [](PhraseNoteList& list) {
        list.QuantizeStarts(QuantizeGrid::sixteenth, 1, Affect::all);
        list.ClipToLength();
    });
}
BENCHMARK(Quantize)->Unit(benchmark::kMillisecond);

static void QuantizeLeavingLockedNotes(benchmark::State& state)
{
    measure(state, [](PhraseNoteList& list) {
        for (int i = 0; i < list.events.Count(); i += 5)
            list.events[i].flags |= note_locked;
        list.QuantizeStarts(QuantizeGrid::quarter, 1, Affect::all);
    });
}
BENCHMARK(QuantizeLeavingLockedNotes)->Unit(benchmark::kMillisecond);

static void ChangeGroove(benchmark::State& state)
{
    BeatTiming lazy;
    lazy.positions[1] = 300;
    measure(state, [&](PhraseNoteList& list) { list.ChangeGroove(BeatTiming(), lazy); });
}
BENCHMARK(ChangeGroove)->Unit(benchmark::kMillisecond);

static void RemoveDuplicates(benchmark::State& state)
{
    measure(state, [](PhraseNoteList& list) { list.RemoveDuplicates(); });
}
BENCHMARK(RemoveDuplicates)->Unit(benchmark::kMillisecond);

static void JoinSamePitch(benchmark::State& state)
{
    measure(state, [](PhraseNoteList& list) { list.JoinSamePitch(32); });
}
BENCHMARK(JoinSamePitch)->Unit(benchmark::kMillisecond);

static void ApplyRhythm(benchmark::State& state)
{
    PhraseNoteList rhythm = PhraseNoteList::MakeEighthNotes();
    measure(state, [&](PhraseNoteList& list) { list.ApplyRhythm(rhythm, {.keep_levels = true}); });
}
BENCHMARK(ApplyRhythm)->Unit(benchmark::kMillisecond);

static void ApplyLongRhythmWithAHeldNote(benchmark::State& state)
{
    PhraseNoteList rhythm = make_long_phrase().ExtractRhythm(16);
    rhythm.events[0].length = rhythm.length;
    measure(state, [&](PhraseNoteList& list) { list.ApplyRhythm(rhythm, {.keep_levels = true}); });
}
BENCHMARK(ApplyLongRhythmWithAHeldNote)->Unit(benchmark::kMillisecond);

static void RestInEveryBar(benchmark::State& state)
{
    RhythmOptions options;
    options.rest_mode = RestMode::from_trimming;
    options.rest_position = 12;
    options.rest_length = 4;
    options.rest_interval = 16;
    measure(state, [&](PhraseNoteList& list) { options.Apply(list, list.length); });
}
BENCHMARK(RestInEveryBar)->Unit(benchmark::kMillisecond);

static void SlicePhrase(benchmark::State& state)
{
    measure(state, [&](PhraseNoteList& list) {
        list.SliceEvents2(static_cast<int>(state.range(0)), 64, 100, SliceNotes::split, list.length, list);
    });
}
BENCHMARK(SlicePhrase)->Arg(16)->Arg(10000)->Unit(benchmark::kMillisecond);

static void Rerhythmize(benchmark::State& state)
{
    measure(state, [](PhraseNoteList& list) { list = list.Rerhythmize(20, nullptr); });
}
BENCHMARK(Rerhythmize)->Unit(benchmark::kMillisecond);

static void VaryRhythm(benchmark::State& state)
{
    measure(state, [](PhraseNoteList& list) {
        NoteList notes = list.ToBasicNotes();
        notes.VaryRhythm({.lengthen = true, .move_onset = true}, 16, nullptr);
    });
}
BENCHMARK(VaryRhythm)->Unit(benchmark::kMillisecond);

static void MapMelodyOntoRhythm(benchmark::State& state)
{
    NoteList rhythm;
    for (int start = 0; start < 25000 * 64; start += 40)
        rhythm.notes.Add({.start = start, .length = 40, .note = 60});
    measure(state, [&](PhraseNoteList& list) {
        benchmark::DoNotOptimize(
            list.ToBasicNotes().MapRhythm(rhythm, MappedLengths::proportional).notes.Data());
    });
}
BENCHMARK(MapMelodyOntoRhythm)->Unit(benchmark::kMillisecond);
