#include "host/options.h"

#include <gtest/gtest.h>

#include <vector>

TEST(HostOptions, ReadsWhatTheUserWants)
{
    HostOptions options;
    std::string error;
    const std::vector arguments = {"song.mid", "/a/other.so", "--tempo", "97.5", "--signature", "6/8",
        "--loop", "0:8", "--from", "4", "--rate", "44100", "--block", "64", "--state", "a", "--save-state",
        "b", "--render", "out.mid", "--seconds", "0.5"};
    ASSERT_TRUE(read_options(arguments, options, error)) << error;
    EXPECT_EQ(options.song, "song.mid");
    EXPECT_EQ(options.plugin, "/a/other.so");
    EXPECT_EQ(options.tempo, 97.5);
    EXPECT_EQ(options.numerator, 6);
    EXPECT_EQ(options.denominator, 8);
    EXPECT_EQ(options.loop_end, 8);
    EXPECT_EQ(options.start, 4);
    EXPECT_EQ(options.sample_rate, 44100);
    EXPECT_EQ(options.block_size, 64);
    EXPECT_EQ(options.state + options.saved_state, "ab");
    EXPECT_EQ(options.rendered_file, "out.mid");
    EXPECT_EQ(options.seconds, 0.5);
}

TEST(HostOptions, SaysWhatItDoesNotUnderstand)
{
    struct Case {
        std::vector<const char*> arguments;
        const char* error;
    };
    const Case cases[] = {
        {{"--louder"}, "unknown option --louder"},
        {{"--tempo"}, "this is no value for --tempo"},
        {{"--tempo", "0"}, "this is no value for --tempo"},
        {{"--tempo", "nan"}, "this is no value for --tempo"},
        {{"--block", "12x"}, "this is no value for --block"},
        {{"--signature", "6"}, "this is no value for --signature"},
        {{"--loop", "8:4"}, "this is no value for --loop"},
        {{"a.mid", "b.mid"}, "one plug-in and one song are enough: b.mid"},
    };
    for (const Case& c : cases) {
        HostOptions options;
        std::string error;
        EXPECT_FALSE(read_options(c.arguments, options, error));
        EXPECT_EQ(error, c.error);
    }
}
