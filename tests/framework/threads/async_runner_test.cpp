#include "framework/threads/async_runner.h"
#include "framework/threads/event.h"
#include "framework/threads/lock.h"

#include <gtest/gtest.h>

#include <memory>

TEST(ThreadsAsync, RunsEachWorkOnceWhileTheCallerGoesOn)
{
    PLock lock;
    int runs = 0;
    {
        LockGuard guard(lock);
        for (int i = 0; i < 2; i++) {
            run_async([&] {
                LockGuard inner(lock);
                runs++;
            });
        }
        EXPECT_FALSE(wait_for_async_threads(1000));
        EXPECT_EQ(runs, 0);
    }
    EXPECT_TRUE(wait_for_async_threads(10'000'000));
    EXPECT_EQ(runs, 2);
}

TEST(ThreadsAsync, WorkIsGoneWhenItCountsAsEnded)
{
    auto held = std::make_shared<int>();
    run_async([held] { throw std::runtime_error("no more work"); });
    EXPECT_TRUE(wait_for_async_threads(10'000'000));
    EXPECT_EQ(held.use_count(), 1);
}
