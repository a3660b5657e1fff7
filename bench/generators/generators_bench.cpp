#include "generators/generators.h"

#include "tests/generators/generated_phrase.h"

#include <benchmark/benchmark.h>

namespace {

void BuildRegistry(benchmark::State& state)
{
    Transforms transforms;
    for (auto _ : state)
        Generators generators("");
}
BENCHMARK(BuildRegistry)->Unit(benchmark::kMillisecond);

void generate(benchmark::State& state, GeneratedPhrase& phrase)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(&phrase.Generate());
    state.counters["notes"] = phrase.Generate().events.Count();
}

void with_defaults(benchmark::State& state, const std::string& name, int bars)
{
    BuiltInGenerators generators;
    GeneratedPhrase phrase(name);
    generate(state, phrase.Length(bars * ticks_per_whole).FourChords().GiveNotesToWorkOn());
}

// The rhythms of the main page, with a length and a value that give about 50,000 notes
struct LongRhythm {
    const char* name;
    int bars;
    const char* key;
    float value;
};
constexpr LongRhythm long_rhythms[] = {
    {"Probabilistic Rhythm", 8000, "density", 0.77f},
    {"Subdivision", 4000, "numsub", 50'000},
    {"Generic Rhythm", 6250, "density", 2},
    {"Euclidean Rhythm", 5000, "division", 2},
    {"Polyrhythm", 6250, "beats", 2},
    {"Modern Irregular Rhythm", 5500, "division", 0},
};

void fifty_thousand_notes(benchmark::State& state, const LongRhythm& rhythm)
{
    BuiltInGenerators generators;
    GeneratedPhrase phrase(rhythm.name);
    generate(state, phrase.Length(rhythm.bars * ticks_per_whole).Set(rhythm.key, rhythm.value));
}

[[maybe_unused]] const bool registered = [] {
    for (int bars : {4, 256}) {
        for (const std::string& name : generator_names()) {
            const std::string title = "Generate/" + std::to_string(bars) + " bars/" + name;
            benchmark::RegisterBenchmark(title.c_str(), with_defaults, name, bars)
                ->Unit(benchmark::kMicrosecond);
        }
    }
    for (const LongRhythm& rhythm : long_rhythms) {
        const std::string title = std::string("Generate/50000 notes/") + rhythm.name;
        benchmark::RegisterBenchmark(title.c_str(), fifty_thousand_notes, rhythm)
            ->Unit(benchmark::kMillisecond);
    }
    return true;
}();

}
