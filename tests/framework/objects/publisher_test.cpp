#include "framework/objects/publisher.h"

#include <gtest/gtest.h>

TEST(Publisher, CallsWhoSubscribedToTheEvent)
{
    std::vector<std::pair<uint32_t, intptr_t>> calls;
    {
        Publisher publisher;
        publisher.Subscribe(&calls, 0x80000006, [&](Publisher* from, uint32_t events, intptr_t value) {
            EXPECT_EQ(from, &publisher);
            calls.push_back({events, value});
        });
        publisher.Notify(0x4, 7);
        publisher.Notify(0x8, 8);
        publisher.Notify(0xF, 9);
    }
    EXPECT_EQ(
        calls, (std::vector<std::pair<uint32_t, intptr_t>>{{0x4, 7}, {0x6, 9}, {Publisher::going_away, 0}}));
}

TEST(Publisher, ChangesItsSubscribersWhileItNotifies)
{
    std::string calls;
    int first = 0, second = 0;
    auto publisher = std::make_unique<Publisher>();
    publisher->Subscribe(&first, 1, [&](Publisher* from, uint32_t, intptr_t) {
        calls += "first ";
        from->Unsubscribe(&first);
        from->Unsubscribe(&second);
        from->Subscribe(&first, 1, [&](Publisher*, uint32_t, intptr_t) {
            calls += "third ";
            publisher.reset();
        });
        from->Subscribe(&first, 1, [&](Publisher*, uint32_t, intptr_t) { calls += "fourth "; });
    });
    publisher->Subscribe(&second, 1, [&](Publisher*, uint32_t, intptr_t) { calls += "second "; });
    publisher->Notify(1, 0);
    EXPECT_EQ(calls, "first ");
    publisher->Notify(1, 0);
    EXPECT_EQ(calls, "first third ");
}
