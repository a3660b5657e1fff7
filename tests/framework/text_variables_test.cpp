#include "framework/text_variables.h"

#include <gtest/gtest.h>

TEST(TextVariables, ExpandKnownNames)
{
    EXPECT_EQ(expand_text_variables("{chords} here"), "{chords} here");
    set_text_variable("chords", "C - G");
    set_text_variable("track", "{chords}");
    struct {
        const char* text;
        const char* expanded;
    } cases[] = {
        {"", ""},
        {"{chords} here", "C - G here"},
        {"{track}{track}", "{chords}{chords}"},
        {"{Chords} {{chords}} {chords", "{Chords} {C - G} {chords"},
        {"}{", "}{"},
    };
    for (const auto& [text, expanded] : cases)
        EXPECT_EQ(expand_text_variables(text), expanded);
    set_text_variable("chords", "");
    EXPECT_EQ(expand_text_variables("[{chords}]"), "[]");
}
