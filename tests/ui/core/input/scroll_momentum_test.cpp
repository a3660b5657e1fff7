#include "tests/test_window.h"
#include "ui/core/elements/element.h"
#include "ui/core/input/scroll_momentum.h"

#include <gtest/gtest.h>

namespace {

struct ScrollMomentum : testing::Test {
    void Turn(float delta) { wheel_momentum_push(momentum, delta, *owner, step); }

    scroll_momentum momentum;
    int position = 0;
    bool is_at_end = false;
    MomentumStep step = [this](int64_t) {
        if (is_at_end || !wheel_momentum_step(momentum))
            return false;
        position += momentum.TakePixels();
        return true;
    };
    TestWindow test{50, 50};
    UIElement* owner = test.Root().Add();
};

} // namespace

TEST_F(ScrollMomentum, TurnsAddSpeedUpToTheLimitUnlessTheyComeTooFast)
{
    step = [](int64_t) { return true; };
    Turn(1);
    test.Advance(5'000);
    Turn(1);
    EXPECT_EQ(momentum.speed, -4);
    test.Advance(7'000);
    Turn(1);
    EXPECT_EQ(momentum.speed, -8);
    for (int i = 0; i < 15; ++i) {
        test.Advance(12'000);
        Turn(0);
    }
    EXPECT_EQ(momentum.speed, 50);
}

TEST_F(ScrollMomentum, CoastsToAStopWithoutLosingFractions)
{
    Turn(-1);
    TimerId timer = momentum.timer;
    test.Advance(1'000'000);
    EXPECT_EQ(position, 14); // 3.5 + 3 + ... + 0.5
    EXPECT_FALSE(test.Window().HasTimer(timer));

    for (float speed : {4.0f, -4.2f}) {
        momentum.speed = speed;
        int frames = 0;
        while (wheel_momentum_step(momentum))
            ++frames;
        EXPECT_EQ(frames, 8);
        EXPECT_EQ(momentum.speed, 0);
    }
}

TEST_F(ScrollMomentum, AutoScrollingGainsSpeedUntilItsModeEnds)
{
    wheel_momentum_set_mode(momentum, scroll_momentum::Mode::towards_start, *owner, step);
    test.Advance(4'000'000);
    EXPECT_EQ(momentum.speed, -50);
    wheel_momentum_set_mode(momentum, scroll_momentum::Mode::coasting, *owner, step);
    test.Advance(2'000'000);
    EXPECT_EQ(momentum.speed, 0);
}

TEST_F(ScrollMomentum, APressStopsItBeforeTheContentMovesOn)
{
    Turn(-1);
    test.Advance(20'000);
    const int stopped_at = position;
    test.Click({10, 10});
    test.Advance(1'000'000);
    EXPECT_EQ(position, stopped_at);
    Turn(-1);
    test.Advance(1'000'000);
    EXPECT_EQ(position, stopped_at + 14);
}

TEST_F(ScrollMomentum, StartsFromRestWhenItsTimerIsGone)
{
    Turn(-1);
    is_at_end = true;
    test.Advance(50'000);
    is_at_end = false;
    Turn(1);
    EXPECT_EQ(momentum.speed, -4);

    std::unique_ptr<UIElement> removed = test.Root().RemoveChild(owner);
    Turn(1);
    test.Advance(50'000);
    EXPECT_EQ(position, 0);
    test.Root().AddChild(std::move(removed));
    Turn(1);
    EXPECT_EQ(momentum.speed, -4);
}
