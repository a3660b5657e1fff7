#include "tests/transforms/melody/melodies.h"

#include <benchmark/benchmark.h>

// Targets: four bars in under 1 ms, 1,024 in under 100 ms. With more rhythms than melodies, segments map one
// onto the other.
static void PlanAndRenderBars(benchmark::State& state)
{
    EvenEighths rhythms;
    MelodyEditorSettings settings = eventful_settings(1);
    for (auto _ : state) {
        settings.GenerateRandomSegments(static_cast<int>(state.range(0)) * ticks_per_whole, 2, 3, nullptr);
        benchmark::DoNotOptimize(render(settings));
    }
}
BENCHMARK(PlanAndRenderBars)->Arg(4)->Arg(1024)->Unit(benchmark::kMillisecond);
