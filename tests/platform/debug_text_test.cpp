#include "platform/debug_text.h"

#include "tests/environment.h"

#include <gtest/gtest.h>

TEST(DebugText, IsWrittenOnlyWhenAskedFor)
{
    testing::internal::CaptureStderr();
    unsetenv("QUORVANE_DEBUG");
    platform::debug_text("unheard");
    EnvironmentVariable debug("QUORVANE_DEBUG", "1");
    platform::debug_text("100%s");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "100%s\n");
}
