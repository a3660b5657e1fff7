#include "music/ticks.h"

#include "framework/buffer.h"

#include <gtest/gtest.h>

#include <climits>

TEST(TimeSignature, GivesBarAndBeatLengths)
{
    struct {
        int numerator, denominator, bar, beat;
        const char* text;
    } cases[] = {
        {4, 4, 1024, 256, "4/4"},
        {3, 4, 768, 256, "3/4"},
        {6, 8, 768, 128, "6/8"},
        {7, 16, 448, 64, "7/16"},
        {16, 1, 16384, 1024, "16/1"},
        {0, 0, 256, 256, "-/-"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        TimeSignature signature = {5, 2};
        time_signature_set(signature, c.numerator, c.denominator);
        EXPECT_EQ(time_signature_ticks_per_bar(signature), c.bar);
        EXPECT_EQ(time_signature_ticks_per_beat(signature), c.beat);
        EXPECT_EQ(time_signature_text(signature), c.text);
    }
}

TEST(TimeSignature, RefusesWhatIsNoSignature)
{
    const int cases[][2] = {{17, 4}, {0, 4}, {4, 0}, {5, 3}, {4, 32}, {-3, 4}, {4, -4}, {260, 4}, {4, 260}};
    for (const auto& [numerator, denominator] : cases) {
        TimeSignature signature = {3, 4};
        time_signature_set(signature, numerator, denominator);
        EXPECT_EQ(signature, (TimeSignature{3, 4})) << numerator << "/" << denominator;
    }
}

TEST(GridSnapping, FollowsTheGridInEveryDirection)
{
    struct {
        int position, grid, nearest, down, up;
    } cases[] = {
        {127, 256, 0, 0, 256},
        {128, 256, 256, 0, 256},
        {257, 256, 256, 256, 512},
        {-1, 256, 0, -256, 0},
        {-129, 256, -256, -256, 0},
        {7, 1, 7, 7, 7},
        {84, 170, 0, 0, 170},
        {85, 170, 170, 0, 170},
        {170, 170, 170, 170, 170},
        {255, 170, 170, 170, 340},
        {256, 170, 340, 170, 340},
        {426, 170, 340, 340, 512},
        {427, 170, 512, 340, 512},
        {512, 170, 512, 512, 512},
        {513, 170, 512, 512, 682},
        {600, 170, 682, 512, 682},
        {-10, 170, 0, -172, 0},
        {-100, 170, -172, -172, 0},
        {41, 85, 0, 0, 85},
        {42, 85, 85, 0, 85},
        {127, 85, 85, 85, 170},
        {128, 85, 170, 85, 170},
        {213, 85, 170, 170, 256},
        {214, 85, 256, 170, 256},
        {20, 42, 0, 0, 43},
        {21, 42, 43, 0, 43},
        {41, 42, 43, 0, 43},
        {42, 42, 43, 43, 43},
        {43, 42, 43, 43, 85},
        {126, 42, 128, 128, 128},
        {210, 42, 213, 213, 213},
        {211, 42, 213, 213, 256},
        {234, 42, 213, 213, 256},
        {235, 42, 256, 213, 256},
        {-1, 42, 0, -43, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.position << " on grid " << c.grid);
        EXPECT_EQ(snap_to_grid_nearest(c.position, c.grid), c.nearest);
        EXPECT_EQ(snap_to_grid_down(c.position, c.grid), c.down);
        EXPECT_EQ(snap_to_grid_up(c.position, c.grid), c.up);
    }
}

TEST(GridSnapping, LeavesThePositionWithoutAKnownGrid)
{
    for (int grid : {0, 3, 100, -256, INT_MIN}) {
        EXPECT_EQ(snap_to_grid_nearest(77, grid), 77) << grid;
        EXPECT_EQ(snap_to_grid_down(77, grid), 77) << grid;
        EXPECT_EQ(snap_to_grid_up(77, grid), 77) << grid;
    }
}

TEST(StoredTicks, LieWithinTheLongestSong)
{
    PBuffer buffer;
    for (int ticks : {1024, -5, INT_MAX, INT_MIN})
        buffer.WriteInt32(ticks);
    buffer.SetPosition(0);
    for (int expected : {1024, -5, longest_song, -longest_song, 0})
        EXPECT_EQ(read_ticks(buffer), expected);
}
