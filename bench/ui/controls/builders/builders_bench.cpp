#include "tests/test_window.h"
#include "tests/ui/controls/builders/markov_controls.h"

#include <benchmark/benchmark.h>

static void BuildAndLayOut100Controls(benchmark::State& state)
{
    const TestWindow fonts_and_colours;
    MarkovSettings settings;
    for (auto _ : state) {
        UIElement panel(LayoutKind::vertical);
        while (panel.CountChildren() < 100) {
            for (std::unique_ptr<UIElement>& control : build_markov_controls(settings, {}))
                panel.AddChild(std::move(control));
        }
        panel.LayoutAtSize(600, 3000);
    }
}
BENCHMARK(BuildAndLayOut100Controls)->Unit(benchmark::kMillisecond);
