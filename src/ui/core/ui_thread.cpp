#include "ui/core/ui_thread.h"

#include "framework/event.h"
#include "framework/pending_calls.h"
#include "platform/poller.h"
#include "ui/core/window_loop.h"

#include <atomic>
#include <mutex>

namespace {

constexpr const char* thread_name = "QuorvaneUI";

// Held by the thread, so that a new one waits until the last one has given SDL back.
std::mutex sdl_use;
thread_local bool has_sdl = false;

}

struct UIThread::State {
    void Run();

    PEvent has_started;
    bool has_display = false; // valid from then on
    std::atomic<bool> is_ending = false;
    PendingCalls calls;
    platform::Poller poller;
    std::unique_ptr<WindowLoop> loop; // only for the thread itself
};

void UIThread::State::Run()
{
    std::lock_guard lock(sdl_use);
    has_sdl = true;
    loop = WindowLoop::Start();
    has_display = loop != nullptr;
    has_started.Signal();
    while (has_display && !is_ending) {
        calls.RunDue();
        run_guarded(thread_name, [this] { loop->Run(); });
        poller.Wait(loop->Connections(), loop->NextRun());
    }
    calls.Close();
    loop.reset();
}

std::shared_ptr<UIThread> UIThread::Get()
{
    static std::mutex mutex;
    static std::weak_ptr<UIThread> current;
    std::lock_guard lock(mutex);
    if (std::shared_ptr<UIThread> running = current.lock())
        return running;
    if (has_sdl)
        return nullptr; // the thread itself has just let go of its last user

    std::shared_ptr<UIThread> thread(new UIThread);
    if (thread->thread_.Resume() != 0)
        return nullptr;
    thread->state_->has_started.Wait();
    if (!thread->state_->has_display)
        return nullptr;
    current = thread;
    return thread;
}

UIThread::UIThread()
    : state_(std::make_shared<State>()), thread_(thread_name, [state = state_] { state->Run(); })
{
}

UIThread::~UIThread()
{
    state_->is_ending = true;
    state_->poller.Wake();
}

void UIThread::Post(std::function<void()> call)
{
    if (!call)
        return;
    state_->calls.Add([call = std::move(call)] { run_guarded(thread_name, call); });
    state_->poller.Wake();
}

bool UIThread::Call(const std::function<void()>& call)
{
    if (thread_.IsCurrent()) {
        call();
        return true;
    }
    bool has_run = false;
    PEvent done;
    state_->calls.Add(
        [&] {
            run_guarded(thread_name, call);
            has_run = true;
        },
        &done);
    state_->poller.Wake();
    done.Wait();
    return has_run;
}

WindowLoop& UIThread::Loop()
{
    return *state_->loop;
}
