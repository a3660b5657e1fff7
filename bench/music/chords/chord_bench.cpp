#include "music/chords/chord.h"
#include "music/scales/scale.h"

#include <benchmark/benchmark.h>

// What a song does with its chords.

static MyChord make_degree()
{
    MyChord chord = MyChord::Major();
    chord.root = 4;
    chord.scale_relative = true;
    return chord;
}

static void BM_BuildNotes(benchmark::State& state)
{
    Scale scale = Scale::FromName("Major");
    MyChord chord = make_degree();
    for (auto _ : state) {
        chord.BuildNotes(&scale);
        benchmark::DoNotOptimize(chord.voiced_notes);
    }
}
BENCHMARK(BM_BuildNotes);

static void BM_BuildVoicedNotes(benchmark::State& state)
{
    Scale scale = Scale::FromName("Major");
    MyChord chord = make_degree();
    chord.SetVoicingText("OPEN@0;1;0;+7:0;+9:1");
    for (auto _ : state) {
        chord.BuildNotes(&scale);
        benchmark::DoNotOptimize(chord.voiced_notes);
    }
}
BENCHMARK(BM_BuildVoicedNotes);

static void BM_CopyAndResolve(benchmark::State& state)
{
    Scale scale = Scale::FromName("Major");
    MyChord degree = make_degree();
    for (auto _ : state) {
        MyChord chord = degree;
        chord.ResolveScaleDegrees(&scale);
        benchmark::DoNotOptimize(chord.root);
    }
}
BENCHMARK(BM_CopyAndResolve);

static void BM_ChooseClosestInversion(benchmark::State& state)
{
    Scale scale = Scale::FromName("Major");
    MyChord previous = MyChord::Major();
    previous.BuildNotes(&scale);
    MyChord chord = make_degree();
    for (auto _ : state) {
        chord.ChooseClosestInversion(previous, &scale);
        benchmark::DoNotOptimize(chord.voiced_notes);
        chord.UndoInversion();
    }
}
BENCHMARK(BM_ChooseClosestInversion);
