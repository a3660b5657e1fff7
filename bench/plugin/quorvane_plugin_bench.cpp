#include "host/plugin_host.h"
#include "platform/folders.h"
#include "tests/environment.h"
#include "tests/host_window.h"
#include "tests/plugin/test_parts.h"
#include "tests/temp_folder.h"
#include "tests/x_server.h"

#include <benchmark/benchmark.h>

namespace {

// What a host's block costs in which nothing is to be sent.
void run_block(benchmark::State& state, bool has_phrase, bool is_playing)
{
    TempFolder folder;
    EnvironmentVariable data_home("XDG_DATA_HOME", folder.Path());
    auto host = PluginHost::Start(make_test_plugin, 48000, 64);
    if (has_phrase)
        host->LoadState(test_chunk("note 60"));
    host->transport.MoveTo(5000); // behind the phrase
    host->transport.SetPlaying(is_playing);
    host->RunBlock(64);
    for (auto _ : state)
        host->RunBlock(64);
}

}

// The first opening, with the user interface, the libraries and the fonts: how long the user waits.
static void open_editor(benchmark::State& state)
{
    XServer::Start();
    TempFolder folder;
    EnvironmentVariable data_home("XDG_DATA_HOME", folder.Path());
    HostWindow window(1000, 600);
    std::string error;
    for (auto _ : state) {
        state.PauseTiming();
        auto host = PluginHost::Load(platform::library_folder() + "/quorvane.so", 48000, 64, error);
        state.ResumeTiming();
        host->OpenEditor(window.Inner());
        state.PauseTiming();
        host.reset();
        state.ResumeTiming();
    }
}

BENCHMARK(open_editor)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(run_block, without_phrase, false, false);
BENCHMARK_CAPTURE(run_block, stopped, true, false);
BENCHMARK_CAPTURE(run_block, playing, true, true);
