#include "tests/ui/widgets/random_input.h"

#include <gtest/gtest.h>

namespace {

class RandomInput : public testing::TestWithParam<unsigned> { };

// The test files of each room put their widgets on the page.
TEST_P(RandomInput, LeavesNothingStuckOnAPageOfAllWidgets)
{
    EXPECT_EQ(run_random_input(GetParam(), 360), "");
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomInput, testing::Range(1u, 7u));

} // namespace
