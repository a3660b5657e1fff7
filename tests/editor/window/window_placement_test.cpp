#include "editor/window/window_placement.h"

#include <cmath>
#include <gtest/gtest.h>

TEST(WindowPlacement, KeepsTheWindowOnTheDisplay)
{
    const std::tuple<std::optional<PRect>, WindowSize, PRect> cases[] = {
        {std::nullopt, {1920, 1080}, {460, 240, 1460, 840}},
        {std::nullopt, {900, 700}, {0, 50, 900, 650}},
        {std::nullopt, {50, 50}, {0, 0, 100, 100}},
        {PRect(10, 20, 810, 520), {1920, 1080}, {10, 20, 810, 520}},
        {PRect(1920, 20, 4920, 520), {1920, 1080}, {8, 30, 1920, 530}},
        {PRect(10, -1, 810, 499), {1920, 1080}, {8, 30, 808, 530}},
        {PRect(0, 0, 800, 500), {1920, 1080}, {8, 30, 808, 530}},
        {PRect(10, 20, 409, 419), {1920, 1080}, {10, 20, 1010, 620}},
        {PRect(10, 20, NAN, 520), {1920, 1080}, {460, 240, 1460, 840}},
    };
    for (const auto& one : cases)
        EXPECT_EQ(initial_window_frame(std::get<0>(one), std::get<1>(one)), std::get<2>(one)) << &one - cases;
    EXPECT_EQ(first_font_size_delta(2048), 2);
    EXPECT_EQ(first_font_size_delta(2560), 3);
    EXPECT_EQ(first_font_size_delta(2561), 4);
}
