#include "framework/objects/menu.h"
#include "music/libraries.h"
#include "music/library_menus.h"
#include "tests/temp_folder.h"

#include <benchmark/benchmark.h>

namespace {

struct ShippedFolder : TempFolder {
    ShippedFolder() { install_libraries(Path()); }
};

struct LoadedLibraries {
    ShippedFolder folder;
    MusicLibraries libraries{folder.Path()};
};

// Loading the libraries that we ship should take less than 5 ms.
void LoadLibraries(benchmark::State& state)
{
    ShippedFolder folder;
    for (auto _ : state) {
        MusicLibraries libraries(folder.Path());
        benchmark::DoNotOptimize(chord_library);
    }
}
BENCHMARK(LoadLibraries)->Unit(benchmark::kMillisecond);

void ReadSymbol(benchmark::State& state)
{
    LoadedLibraries loaded;
    for (auto _ : state)
        benchmark::DoNotOptimize(MyChord::FromText("Bbm7b5/F"));
}
BENCHMARK(ReadSymbol);

void FindChordByMask(benchmark::State& state)
{
    LoadedLibraries loaded;
    MyChord chord;
    int mask = MyChord::FromText("C7").PitchClassMask();
    for (auto _ : state)
        benchmark::DoNotOptimize(
            chord_library->FindByMask(mask = transpose_pitch_class_mask(mask, 7), -1, chord));
}
BENCHMARK(FindChordByMask);

void FindSimplestChord(benchmark::State& state)
{
    LoadedLibraries loaded;
    MyChord chord;
    int mask = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(chord_library->FindSimplestContaining(mask = (mask + 1) & 0xFFF, -1, chord));
}
BENCHMARK(FindSimplestChord);

// 10,000 chords in 1,000 groups
void BuildLargeMenu(benchmark::State& state)
{
    ChordDB library;
    for (int i = 0; i < 10000; i++) {
        auto item = std::make_unique<DatabaseItem>();
        item->name = PString::Format("Chord %d", i);
        item->group = library.GroupIndexOf(PString::Format("Group %d", i % 1000));
        library.AddItem(std::move(item));
    }
    for (auto _ : state) {
        UIPopUp menu;
        build_library_group_menu(library, menu, "");
    }
}
BENCHMARK(BuildLargeMenu)->Unit(benchmark::kMillisecond);

void FindBestScales(benchmark::State& state)
{
    LoadedLibraries loaded;
    PitchClassWeights weights = {900, 0, 700, 0, 800, 300, 0, 1000, 20, 400, 0, 200};
    TObjectList<Scale*> scales;
    for (auto _ : state)
        find_best_fitting_scales(weights, ScaleFamilies::All(), scales);
}
BENCHMARK(FindBestScales);

}
