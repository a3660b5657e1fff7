#include "framework/looper.h"

#include <benchmark/benchmark.h>

#include <chrono>

// The worst case: each post asks the system to wake a thread.
static void post_from_audio_to_sleeping_looper(benchmark::State& state)
{
    auto* looper = new PLooper;
    PEvent handled;
    looper->AddMessageHandler(
        PLooper::any_message,
        [](void* event, PMessage*) {
            static_cast<PEvent*>(event)->Signal();
            return true;
        },
        &handled);
    looper->Run();
    for (auto _ : state) {
        auto start = std::chrono::steady_clock::now();
        looper->PostFromAudio(fourcc("Sign"), {"num", 6}, {"den", 8});
        std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
        state.SetIterationTime(time.count());
        handled.Wait();
        sleep_us(1000); // until it sleeps again
    }
    looper->Quit();
}
BENCHMARK(post_from_audio_to_sleeping_looper)->Iterations(500)->UseManualTime();

// A message a block while the looper works.
static void post_from_audio_to_busy_looper(benchmark::State& state)
{
    auto* looper = new PLooper;
    PEvent began;
    PEvent go_on;
    PMessage work;
    work.handler = [&](PMessage*) {
        began.Signal();
        go_on.Wait();
        return true;
    };
    looper->PostMessage(work);
    looper->Run();
    began.Wait();
    for (auto _ : state)
        looper->PostFromAudio(fourcc("Play"));
    go_on.Signal();
    looper->Quit();
}
BENCHMARK(post_from_audio_to_busy_looper);

static void post_and_handle_a_message(benchmark::State& state)
{
    auto* looper = new PLooper;
    PEvent handled;
    PMessage message(fourcc("Test"));
    message.AddInt32("value", 5);
    message.handler = [&](PMessage*) {
        handled.Signal();
        return true;
    };
    looper->Run();
    for (auto _ : state) {
        looper->PostMessage(message);
        handled.Wait();
    }
    looper->Quit();
}
BENCHMARK(post_and_handle_a_message)->UseRealTime();

static void take_an_uncontended_lock(benchmark::State& state)
{
    PLock lock;
    for (auto _ : state)
        benchmark::DoNotOptimize(static_cast<bool>(LockGuard(lock)));
}
BENCHMARK(take_an_uncontended_lock);
