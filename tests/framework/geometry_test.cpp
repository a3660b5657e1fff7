#include "framework/geometry.h"

#include <gtest/gtest.h>

TEST(PRect, UnitesWhatIsValid)
{
    const PRect box(10, 20, 30, 40);
    EXPECT_EQ(box.Union({25, 5, 50, 35}), PRect(10, 5, 50, 40));
    EXPECT_EQ(box.Union({60, 20, 60, 40}), PRect(10, 20, 60, 40));
    EXPECT_EQ(box.Union({}), box);
    EXPECT_EQ(PRect().Union(box), box);
    EXPECT_FALSE(PRect().Union({}).IsValid());
}
