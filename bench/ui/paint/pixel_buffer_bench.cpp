#include "ui/paint/blend.h"
#include "ui/paint/pixel_buffer.h"
#include "ui/paint/shapes.h"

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

// A page of the phrase editor without its labels.
void PaintFramedNotes(benchmark::State& state)
{
    std::vector<uint32_t> pixels = picture(0);
    const PBufferWindow page(pixels.data(), width, height);
    for (auto _ : state) {
        buffer_fill_rect(page, FillMode::copy, 0xFF2F2F2F, page.Area());
        for (int i = 0; i < 2000; i++) {
            const float left = static_cast<float>(i * 37 % 960), top = static_cast<float>(i * 11 % 588);
            const PRect note(left, top, left + 36, top + 10);
            buffer_fill_rect(page, FillMode::copy, 0xFF5CC98A, note);
            buffer_draw_frame(page, FillMode::copy, 0xFF000000, note);
        }
        benchmark::ClobberMemory();
    }
}
BENCHMARK(PaintFramedNotes)->Unit(benchmark::kMicrosecond);

// The glyphs of 2,000 short labels.
void BlitMasks(benchmark::State& state)
{
    std::vector<uint32_t> pixels = picture(0xFF5CC98A);
    const PBufferWindow page(pixels.data(), width, height);
    std::vector<uint8_t> coverage(7 * 9);
    for (size_t i = 0; i < coverage.size(); i++)
        coverage[i] = i % 3 == 0 ? 0 : 180;
    for (auto _ : state) {
        for (int i = 0; i < 6000; i++) {
            const float left = static_cast<float>(i * 37 % 960), top = static_cast<float>(i * 11 % 588);
            buffer_blit_mask(page, {coverage.data(), 7, 9}, 0xFF000000, {left, top, left + 7, top + 9});
        }
        benchmark::ClobberMemory();
    }
}
BENCHMARK(BlitMasks)->Unit(benchmark::kMicrosecond);

}
