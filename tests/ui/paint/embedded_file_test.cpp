#include "ui/paint/embedded_file.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

TEST(EmbeddedFile, HoldsTheBytes)
{
    std::ifstream file("assets/icons/play.svg", std::ios::binary);
    const std::string expected{std::istreambuf_iterator<char>(file), {}};
    const auto bytes = embedded_file("play.svg");
    EXPECT_FALSE(bytes.empty());
    EXPECT_EQ(std::string(bytes.begin(), bytes.end()), expected);
    EXPECT_TRUE(embedded_file("missing.svg").empty());
}
