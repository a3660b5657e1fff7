#include "ui/controls/sliders/slider_format.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace {

TEST(SliderFormat, ShowsAValueInTheUnitOfItsCode)
{
    const struct {
        const char* format;
        float value;
        std::string_view text;
    } cases[] = {
        {"Key: %s", 60.7f, "Key: C4"},
        {"%s", 1, "C#-1"},
        {"%s", 128 + 61, "C#4"},
        {"%s", -1, "G9"},
        {"%8s", 0, "0 beats"},
        {"%8s", 1, " 1/8 beat"},
        {"%8s", 8, "1 beat"},
        {"%8s", 20, "2 1/2 beats"},
        {"%8s", -2, "-1 3/4 beat"},
        {"%8S long", 12, "1 1/2 long"},
        {"%4B", 6.9f, "1.50"},
        {"Amount: %0F %%", 0.42f, "Amount: 42 %"},
        {"100%% of %1F", 0.425f, "100% of 42.5"},
        {"%0R %%", 0.3f, "70 %"},
        {"%.0f/1024", 2.5f, "3/1024"},
        {"%.0f", -2.5f, "-2"},
        {"%0dB dB", -60, "-∞ dB"},
        {"%0dB", -59.96f, "-60.0"},
        {"%.1fx", -2.25f, "-2.2x"},
        {"%d", 7.9f, "7"},
        {"%.0p", 0.25f, "25"},
        {"%0F is %s", 60, "60.000000 is C4"},
    };
    for (const auto& each : cases)
        EXPECT_EQ(format_slider_value(each.format, each.value).View(), each.text) << each.format;
}

TEST(SliderFormat, ShowsARangeByDoublingTheConversion)
{
    const struct {
        const char* format;
        float first, second;
        std::string_view text;
    } cases[] = {
        {"Note range: %0F %%", 0.25f, 0.75f, "Note range: 25-75 %"},
        {"5%% of %s!", 48, 73, "5% of C3-C#5!"},
        {"%8s", 8, 20, "1 beat-2 1/2 beats"},
        {"%8S", 8, 20, "1-2 1/2"},
        {"%4B", 1, 6, "0.25-1.50"},
        {"%.1f x", 0.5f, 2, "0.5-2.0 x"},
        {"%.0f", 0.5f, 2.5f, "0-2"},
        {"None", 1, 2, "None"},
    };
    for (const auto& each : cases)
        EXPECT_EQ(
            format_slider_range(make_range_format(each.format), each.first, each.second).View(), each.text);
}

TEST(SliderFormat, ReadsWhatIsTyped)
{
    const struct {
        const char* format;
        const char* typed;
        float value;
    } cases[] = {
        {"", " 9 semitones", 9},
        {"%s", "c#4", 61},
        {"%s", " Db4 ", 61},
        {"%s", "B-1", 11},
        {"%8s", "2 1/2 beats", 16},
        {"%8S", "2.9", 16},
        {"%4B", "1.5", 6},
        {"%0F %%", "50", 0.5f},
        {"%1F %%", "42.5 %", 0.425f},
        {"%.2p", "25", 0.25f},
        {"%0R %%", "70", 0.3f},
        {"%.0f", "2.5", 2.5f},
        {"%0dB", "-inf", -100},
        {"%0dB", "-6.5", -6.5f},
    };
    for (const auto& each : cases)
        EXPECT_NEAR(parse_slider_value(each.typed, each.format).value_or(NAN), each.value, 1e-6)
            << each.typed;
}

TEST(SliderFormat, FindsNoValueInNonsense)
{
    for (const char* format : {"", "%s", "%8s", "%4B", "%0F", "%0R", "%.0f", "%0dB"}) {
        for (const char* typed : {"", "H4", "nan", "1e99", "-∞"})
            EXPECT_FALSE(parse_slider_value(typed, format)) << format << " " << typed;
    }
    EXPECT_FALSE(parse_slider_value("60", "%s"));
    EXPECT_FALSE(parse_slider_value("inf", "%.0f"));
}

TEST(SliderFormat, JoinsCaptionAndFormat)
{
    EXPECT_EQ(join_caption_and_format("Hue", "%.0f").View(), "Hue: %.0f");
    EXPECT_EQ(join_caption_and_format("Hue:", "%.0f").View(), "Hue: %.0f");
    EXPECT_EQ(join_caption_and_format("By ", "%.0f").View(), "By %.0f");
    EXPECT_EQ(join_caption_and_format("", "%.0f").View(), "%.0f");
}

TEST(SliderFormat, TakesHostileFormatsAndValues)
{
    const char* pieces[] = {"%", "%%", "%s", "%n", "%8s", "%8S", "%4B", "%0F", "%0R", "%0dB", "%999999999d",
        "%*", "%ls", "%.0f", "%1$s", "\xFF", "."};
    const float values[] = {0, -1, 3e38f, -3e38f, INFINITY, NAN, 32768};
    std::mt19937 random(1);
    for (int round = 0; round < 2000; ++round) {
        PString format;
        for (auto count = random() % 8; count > 0; --count)
            format += pieces[random() % std::size(pieces)];
        const float value = values[random() % std::size(values)];
        EXPECT_LT(format_slider_value(format, value).Length(), 500) << format.View();
        EXPECT_LT(format_slider_range(make_range_format(format), value, -value).Length(), 500)
            << format.View();
    }
    const std::string long_caption(1000, 'x');
    EXPECT_EQ(format_slider_value(long_caption + "%s", 60).View(), long_caption + "C4");
}

}
