#include "framework/threads/process_wide.h"

#include <gtest/gtest.h>

#include <optional>
#include <thread>
#include <vector>

namespace {

struct Shared {
    Shared() { living++; }
    ~Shared() { living--; }

    inline static std::atomic<int> living = 0;
};
using SharedInProcess = ProcessWide<Shared>;

}

TEST(ThreadsProcessWide, LivesFromTheFirstRequestToTheLastUser)
{
    std::optional<SharedInProcess::User> first(std::in_place), second(std::in_place);
    EXPECT_EQ(Shared::living, 0);

    std::vector<std::thread> threads;
    for (int i = 0; i < 4; i++) {
        threads.emplace_back([] {
            const SharedInProcess::User user;
            SharedInProcess::Instance();
        });
    }
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(Shared::living, 1);

    Shared* object = &SharedInProcess::Instance();
    first.reset();
    EXPECT_EQ(&SharedInProcess::Instance(), object);
    second.reset();
    EXPECT_EQ(Shared::living, 0);
    SharedInProcess::Instance();
    EXPECT_EQ(Shared::living, 1);
}
