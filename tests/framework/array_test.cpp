#include "framework/array.h"

#include <gtest/gtest.h>

TEST(TArray, GoesThroughAllSelections)
{
    const struct {
        int slots, chosen;
        const char* selections;
    } cases[] = {
        {4, 2, "01.. 0.1. .01. 0..1 .0.1 ..01 "}, {3, 1, "0.. .0. ..0 "}, {3, -1, "012 "}, {2, 5, "01 "}};
    for (const auto& c : cases) {
        auto slots = TArray<char>::TArrayFilled255(c.slots);
        slots.FillWithIndexes(c.chosen);
        std::string seen;
        do {
            for (char slot : slots)
                seen += slot < 0 ? '.' : static_cast<char>('0' + slot);
            seen += ' ';
        } while (slots.NextSelection());
        EXPECT_EQ(seen, c.selections);
    }
    EXPECT_TRUE(TArray<char>::TArrayFilled255(3).NextSelection());
}
