#include "framework/threads/looper.h"

#include "framework/threads/timer_thread.h"

#include <map>

namespace {

// Audio threads leave their messages without waking anybody: that is a call of the system, which takes
// microseconds for each of the many instances that hear of the same event. In their place one timer of the
// process looks for messages while any looper runs.
constexpr int64_t listening_period_us = 16'000;

std::mutex timer_mutex; // held while the timer starts and ends
std::unique_ptr<TimerThread> timer;
std::mutex listeners_mutex;
std::map<const PLooper*, std::function<void()>> listeners; // each wakes its looper when something waits

bool wake_listeners(int)
{
    std::lock_guard guard(listeners_mutex);
    for (const auto& [looper, wake_when_needed] : listeners)
        wake_when_needed();
    return true;
}

}

int PLooper::PostFromAudio(uint32_t what, AudioValue first, AudioValue second)
{
    AudioMessage message{what, first, second};
    if (!first.name && audio_messages_.Contains(message))
        return 0;
    return audio_messages_.Push(message) ? 0 : -1;
}

PMessage PLooper::AudioMessage::Unpack() const
{
    PMessage message(what);
    for (const AudioValue& value : {first, second}) {
        if (value.name)
            message.AddInt32(value.name, value.value);
    }
    return message;
}

void PLooper::BeginListening()
{
    std::lock_guard starting(timer_mutex);
    {
        std::lock_guard guard(listeners_mutex);
        listeners[this] = [this] {
            if (!audio_messages_.IsEmpty())
                posted_.Signal();
        };
    }
    if (!timer) {
        timer = std::make_unique<TimerThread>();
        timer->AddTimer(
            0, listening_period_us, listening_period_us, TimerThread::repeat_forever, wake_listeners);
    }
}

// Afterwards this looper isn't touched any more.
void PLooper::EndListening()
{
    std::lock_guard ending(timer_mutex);
    bool is_last;
    {
        std::lock_guard guard(listeners_mutex);
        listeners.erase(this);
        is_last = listeners.empty();
    }
    if (is_last)
        timer.reset();
}
