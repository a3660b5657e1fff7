#include "tests/test_window.h"
#include "tests/ui/controls/builders/markov_controls.h"
#include "ui/controls/builders/typed_choice.h"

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

static void Set100ChoicesToWhatTheyShow(benchmark::State& state)
{
    TestWindow test(600, 1200);
    test.Window().SetRootElement(std::make_unique<UIElement>(LayoutKind::vertical));
    std::vector<UIUniversalControllerT<int>*> choices;
    while (choices.size() < 100) {
        choices.push_back(
            test.Root().Add<UIUniversalControllerT<int>>(ChoiceMode::single, choice_style::buttons_or_menu));
        choices.back()->AddValue("Up", 0)->AddValue("Down", 1)->AddValue("Both", 2)->AddValue("Random", 3);
    }
    test.Settle();
    for (auto _ : state) {
        for (UIUniversalControllerT<int>* choice : choices)
            choice->SetValue(2);
    }
}
BENCHMARK(Set100ChoicesToWhatTheyShow)->Unit(benchmark::kMicrosecond);
