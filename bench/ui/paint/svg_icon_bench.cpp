#include "ui/paint/svg_icon.h"

#include "framework/fourcc.h"
#include "ui/paint/icon_names.h"

#include <benchmark/benchmark.h>

namespace {

void GetKnownIcon(benchmark::State& state)
{
    for (const IconName& icon : icon_names)
        get_svg_icon(icon.code, 0xFFFFFFFF, 16);
    for (auto _ : state)
        benchmark::DoNotOptimize(get_svg_icon(fourcc("dice"), 0xFFFFFFFF, 16));
}
BENCHMARK(GetKnownIcon);

void GetKnownIconOfTextSize(benchmark::State& state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(get_svg_icon(fourcc("dice"), 0xA00000));
}
BENCHMARK(GetKnownIconOfTextSize);

void DrawNewIcon(benchmark::State& state)
{
    uint32_t color = 0xFF000000;
    for (auto _ : state)
        benchmark::DoNotOptimize(get_svg_icon(fourcc("dice"), color++, 16));
}
BENCHMARK(DrawNewIcon)->Unit(benchmark::kMicrosecond);

}
