#include "platform/message_box.h"

#include <gtest/gtest.h>

TEST(MessageBox, ShowsThroughTheGivenOneElseOnStandardError)
{
    std::string shown;
    platform::set_message_box(
        [&](const std::string& title, const std::string& text) { shown = title + "|" + text; });
    platform::show_message_box("Error", "100%s");
    EXPECT_EQ(shown, "Error|100%s");

    platform::set_message_box({});
    testing::internal::CaptureStderr();
    platform::show_message_box("Error", "100%s");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Error: 100%s\n");
}
