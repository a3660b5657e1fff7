#include "framework/looper.h"

#include <gtest/gtest.h>

namespace {

// A looper that records what its handler gets, and a way to wait for it.
struct Recorder {
    PLooper* looper = new PLooper("recorder");
    std::vector<uint32_t> codes;
    PEvent handled;

    Recorder() { looper->AddMessageHandler(PLooper::any_message, Record, this); }

    static bool Record(void* self, PMessage* message)
    {
        auto* recorder = static_cast<Recorder*>(self);
        recorder->codes.push_back(message->what);
        recorder->handled.Signal();
        return true;
    }
};

}

TEST(ThreadsLooper, HandlesMessagesInTheirOrder)
{
    Recorder recorder;
    recorder.looper->PostCommand(1);
    recorder.looper->PostCommand(2);
    recorder.looper->Run();
    recorder.looper->PostCommand(3);
    for (int i = 0; i < 3; i++)
        recorder.handled.Wait();
    recorder.looper->Quit();
    EXPECT_EQ(recorder.codes, (std::vector<uint32_t>{1, 2, 3}));
}
