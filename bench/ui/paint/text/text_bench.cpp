#include "ui/paint/shapes.h"
#include "ui/paint/text/styled_text.h"

#include <benchmark/benchmark.h>

#include <vector>

namespace {

constexpr int width = 1000;
constexpr int height = 600;
constexpr const char* note_names[] = {"C3", "D3", "E\u266D4", "F4", "G4", "A\u266D2", "B3", "C#4"};

// A page of the phrase editor: 2,000 framed notes, each with its name.
void PaintLabelledNotes(benchmark::State& state)
{
    std::vector<uint32_t> pixels(width * height);
    const PBufferWindow page(pixels.data(), width, height);
    PStyledText label;
    for (auto _ : state) {
        buffer_fill_rect(page, FillMode::copy, 0xFF2F2F2F, page.Area());
        for (int i = 0; i < 2000; i++) {
            const float left = static_cast<float>(i * 37 % 960), top = static_cast<float>(i * 11 % 588);
            const PRect note(left, top, left + 36, top + 12);
            buffer_fill_rect(page, FillMode::copy, 0xFF5CC98A, note);
            buffer_draw_frame(page, FillMode::copy, 0xFF000000, note);
            label.SetText(note_names[i % 8]);
            label.Draw(page, left + 3, top - 1);
        }
        benchmark::ClobberMemory();
    }
}
BENCHMARK(PaintLabelledNotes)->Unit(benchmark::kMicrosecond);

void DrawLabels(benchmark::State& state)
{
    std::vector<uint32_t> pixels(width * height);
    const PBufferWindow page(pixels.data(), width, height);
    PStyledText label;
    for (auto _ : state) {
        for (int i = 0; i < 2000; i++) {
            label.SetText(note_names[i % 8]);
            label.Draw(page, static_cast<float>(i * 37 % 960), static_cast<float>(i * 11 % 588));
        }
        benchmark::ClobberMemory();
    }
}
BENCHMARK(DrawLabels)->Unit(benchmark::kMicrosecond);

}
