#include "tests/plugin/scripted_editor.h"

#include "platform/clock.h"

#include <benchmark/benchmark.h>

namespace {

double seconds_since(int64_t start_us)
{
    return static_cast<double>(platform::steady_us() - start_us) / 1e6;
}

// From the X server's press to its pixels, through the input worker and a frame.
void show_a_press(benchmark::State& state)
{
    XServer::Start();
    HostWindow host(400, 300);
    uint32_t presses = 0;
    ScriptedEditor editor(
        host.Inner(), [&](UIWindowBase&, ColorPatch& button) { button.SetColor(0xff000000 | ++presses); });
    eventually([&] { return host.Pixel(300, 200) == ScriptedEditor::ground; });
    uint32_t expected = 0;
    for (auto _ : state) {
        host.PressButton(Button1, ++expected * 1000);
        while (host.Pixel(20, 20) != expected) { }
    }
}
BENCHMARK(show_a_press)->Name("Editor/PressToScreen")->Unit(benchmark::kMillisecond)->UseRealTime();

void delete_under_a_menu(benchmark::State& state)
{
    XServer::Start();
    HostWindow host(400, 300);
    for (auto _ : state) {
        std::optional<ScriptedEditor> editor(
            std::in_place, host.Inner(), [](UIWindowBase& window, ColorPatch&) {
                UIPopUp menu;
                menu.AddItem("One");
                window.ShowPopupMenu(300, 200, menu);
            });
        eventually([&] { return host.Pixel(305, 205) == ScriptedEditor::ground; });
        host.PressButton(Button1, 0);
        eventually([&] { return host.Pixel(305, 205) != ScriptedEditor::ground; });
        int64_t start_us = platform::steady_us();
        editor.reset();
        state.SetIterationTime(seconds_since(start_us));
    }
}
BENCHMARK(delete_under_a_menu)
    ->Name("Editor/DeleteUnderAMenu")
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(20);

}
