#include "platform/clock.h"

#include <cstdlib>
#include <ctime>
#include <gtest/gtest.h>

TEST(Clock, ShowsTimesInTheUsersZone)
{
    setenv("TZ", "EST5", 1);
    tzset();
    EXPECT_EQ(platform::local_time_text(13'060'605'600'000'000), "2014-11-16 05:00:00");
    unsetenv("TZ");
    tzset();
}
