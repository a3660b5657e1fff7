#include "framework/value_format.h"

#include "framework/read_number.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(ValueFormat, ShowsValues)
{
    struct Case {
        const char* format;
        float value;
        const char* shown;
    };
    const Case cases[] = {
        {"%.Af", 3.14159f, "3.14"},
        {"%.Af", 99.999f, "100.00"},
        {"%.Af", 123.456f, "123.5"},
        {"%.AMf", 1234.4f, "1234"},
        {"%.Af", -150, "-150.0"},
        {"%.Af", -1500, "-1500"},
        {"%.1fx", -0.04f, "0.0x"},
        {"%+.1f", -0.06f, "-0.1"},
        {"%.Af s, %.Af s", 2, "2.00 s, 2.00 s"},
        {"%.3Nf", 0.5f, "0.500"},
        {"%.2p", 0.256f, "25.60"},
        {"%.0p %%", 0.5f, "50 %"},
        {"%d", 2.9f, "2"},
        {"%d", -2.9f, "-2"},
        {"%+d", 3, "+3"},
        {"%lld bars", 7, "7 bars"},
        {"%.3p = %d", 0.25f, "25.000 = 25"},
        {"", 3, ""},
    };
    for (const Case& c : cases)
        EXPECT_EQ(PString(c.format).FormatValue(c.value), c.shown) << c.format;
}

TEST(ValueFormat, PrintsEachConversionInItsOwnType)
{
    struct Case {
        const char* format;
        double value;
        const char* shown;
    };
    const Case cases[] = {
        {"%d|%.1f|%x", 26.5, "26|26.5|1a"},
        {"%-5d|%05.1f|% d|%#x", 10, "10   |010.0| 10|0xa"},
        {"%hhd %hd %d %ld", 1e30, "127 32767 2147483647 9223372036854775807"},
        {"%hhd %hd %d %lld", -1e30, "-128 -32768 -2147483648 -9223372036854775808"},
        {"%hhu %hu %u %lu", 1e30, "255 65535 4294967295 18446744073709551615"},
        {"%u %x", -3, "0 0"},
        {"%d", std::nan(""), "0"},
        {"%Lf %lf %F", 0.5, "0.500000 0.500000 0.500000"},
        {"%.2e %g %G", 1500, "1.50e+03 1500 1500"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(format_numbers(c.format, {c.value}), c.shown) << c.format;
    EXPECT_EQ(format_numbers("%.1f to %d, %d", {1.25, 2}), "1.2 to 2, 2");
    EXPECT_EQ(format_numbers("%d", {}), "%d");
}

TEST(ValueFormat, LeavesTheRestAsText)
{
    for (const char* format : {"%s", "%n", "%*d", "%21d", "%.21f", "%99999999999d", "%p", "%hhhd", "100 %",
             "%", "%.-5d", "%.", "%5", "%l", "%1$d"})
        EXPECT_EQ(format_numbers(format, {1}), format);
    EXPECT_EQ(format_numbers("%%d %%%d", {1}), "%d %1");
}

TEST(ValueFormat, ReadsTypedNumbers)
{
    struct Case {
        const char* format;
        const char* typed;
        float value;
    };
    const Case cases[] = {
        {"%.2f", "12abc", 12},
        {"%.2f", " \t+2.5", 2.5f},
        {"%.2f", "-1e2", -100},
        {"%.2f", "1,5", 1},
        {"%.2f", "+-3", 0},
        {"%.2f", "abc", 0},
        {"%.2f", "", 0},
        {"%.2f", nullptr, 0},
        {"%.2f", "nan", 0},
        {"%.2f", "inf", 0},
        {"%.2f", "1e99", 0},
        {"%.2p", "25.6", 25.6f * 0.01f},
    };
    for (const Case& c : cases)
        EXPECT_EQ(PString(c.format).ParseValue(c.typed), c.value) << (c.typed ? c.typed : "null");
}

TEST(ReadNumber, TellsZeroFromNoNumber)
{
    EXPECT_EQ(read_number("0"), 0);
    EXPECT_EQ(read_number(" 9 semitones"), 9);
    EXPECT_EQ(read_number("95,5"), 95) << "A host may set any locale: std::from_chars reads the same in all.";
    EXPECT_EQ(read_number("-.5"), -0.5f);
    for (const char* typed : {"", " ", "abc", "-", ".", "+-3", "nan", "-inf", "1e99", "x1"})
        EXPECT_EQ(read_number(typed), std::nullopt) << typed;
}
