#include "framework/threads/event.h"
#include "framework/threads/thread.h"

#include <gtest/gtest.h>

#include <memory>

TEST(ThreadsThread, RunsOnceResumedAndIsJoined)
{
    bool has_run = false;
    bool was_current = false;
    {
        PThread* self = nullptr;
        PThread thread("worker", [&] {
            was_current = self->IsCurrent();
            has_run = true;
        });
        self = &thread;
        EXPECT_EQ(thread.Status(), 0u);
        EXPECT_EQ(thread.Resume(), 0u);
        EXPECT_EQ(thread.Resume(), PThread::already_running);
        EXPECT_FALSE(thread.IsCurrent());
    }
    EXPECT_TRUE(has_run);
    EXPECT_TRUE(was_current);
}

TEST(ThreadsThread, RefusesToRunNothing)
{
    PThread nameless(nullptr, [] {});
    PThread empty("empty", nullptr);
    for (PThread* thread : {&nameless, &empty}) {
        EXPECT_EQ(thread->Status(), PThread::nothing_to_run);
        EXPECT_EQ(thread->Resume(), PThread::not_startable);
    }
}

TEST(ThreadsThread, MayDestroyItsOwnObject)
{
    for (int i = 0; i < 20; i++) {
        PEvent ended;
        std::unique_ptr<PThread> thread;
        thread = std::make_unique<PThread>("short", [&] {
            thread.reset();
            ended.Signal();
        });
        thread->Resume();
        ended.Wait();
    }
}

TEST(ThreadsThread, EndsAloneWhenItsBodyThrows)
{
    PThread thread("failing", [] { throw std::runtime_error("nothing left"); });
    thread.Resume();
    thread.Join();
}

TEST(Thread, PrioritiesBecomeNiceValues)
{
    struct Case {
        int priority;
        int nice_value;
    };
    for (Case c :
        {Case{-1, 10}, {5, 10}, {7, 5}, {8, 0}, {10, 0}, {11, -5}, {16, -10}, {110, -10}, {111, -20}})
        EXPECT_EQ(PThread::NiceValue(c.priority), c.nice_value) << c.priority;
}
