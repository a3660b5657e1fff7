#include "ui/core/blend.h"
#include "ui/core/pixel_buffer.h"

#include <benchmark/benchmark.h>

#include <vector>

namespace {

constexpr int width = 1000;
constexpr int height = 600;

std::vector<uint32_t> picture(uint32_t color)
{
    return std::vector<uint32_t>(width * height, color);
}

void BlendSpanAlpha(benchmark::State& state)
{
    const std::vector<uint32_t> source = picture(0x80FF8040);
    std::vector<uint32_t> destination = picture(0xFF204060);
    for (auto _ : state) {
        blend_span_alpha(source.data(), destination.data(), width * height, 200);
        benchmark::ClobberMemory();
    }
}
BENCHMARK(BlendSpanAlpha)->Unit(benchmark::kMicrosecond);

void BlendSpan(benchmark::State& state)
{
    const std::vector<uint32_t> source = picture(0x80FF8040);
    std::vector<uint32_t> destination = picture(0xFF204060);
    for (auto _ : state) {
        blend_span(source.data(), destination.data(), width * height);
        benchmark::ClobberMemory();
    }
}
BENCHMARK(BlendSpan)->Unit(benchmark::kMicrosecond);

}
