#include "framework/list.h"
#include "framework/string.h"

#include <gtest/gtest.h>

#include <clocale>

namespace {

std::string repeated(int length)
{
    return std::string(length, 'x');
}

std::vector<std::string> split(const char* text)
{
    TObjectList<PString*> pieces;
    PString(text).Split(pieces, ',');
    std::vector<std::string> result;
    for (PString* piece : pieces)
        result.push_back(piece->CStr());
    return result;
}

}

TEST(String, KeepsTextsOfEveryLengthThroughCopiesAndMoves)
{
    for (int length : {0, 1, 46, 47, 48, 49, 1000}) {
        PString text(repeated(length));
        PString copy(text);
        PString moved(std::move(copy));
        PString assigned("something else that is a good deal longer than forty-seven bytes");
        assigned = moved;
        EXPECT_EQ(assigned.View(), repeated(length));
        assigned = std::move(moved);
        EXPECT_EQ(assigned.View(), repeated(length));
        EXPECT_EQ(std::strlen(assigned.CStr()), length);
        EXPECT_TRUE(copy.IsEmpty());
    }
}

TEST(String, AssignsPartsOfItself)
{
    std::string letters = "abcdefghijklmnopqrstuvwxyzabcdefghijklmnopqrstuvwxyz0123456789";
    PString text(letters);
    text.Assign(text.CStr() + 2);
    EXPECT_EQ(text.View(), letters.substr(2));
    text.Assign(text.CStr() + 3, 5);
    EXPECT_EQ(text, "fghij");
    text.Append(text);
    EXPECT_EQ(text, "fghijfghij");
    for (int i = 0; i < 5; i++)
        text.Append(text);
    EXPECT_EQ(text.Length(), 320);
    text.Assign("abcdef", 3);
    EXPECT_EQ(text, "abc");
    text.Assign("abc", 100);
    EXPECT_EQ(text, "abc");
}

TEST(String, FormatsWithAPointInEveryLocale)
{
    ASSERT_STREQ(localeconv()->decimal_point, ",")
        << "All tests should run with decimal commas: install the package \"locales\", and build again.";
    EXPECT_EQ(PString::Format("%s %d %.2f", repeated(60).c_str(), -3, 0.5).View(), repeated(60) + " -3 0.50");
}

TEST(String, ClampsIndices)
{
    PString text("abc");
    EXPECT_EQ(*text.PtrAt(5), 'c');
    EXPECT_EQ(*text.PtrAt(3), 0);
    EXPECT_EQ(*text.PtrAt(-2), 'a');
    EXPECT_EQ(*PString().PtrAt(4), 0);
}

TEST(String, EmptyTextsAreContainedButStartAndEndNothing)
{
    PString text("abc");
    EXPECT_TRUE(text.Contains(""));
    EXPECT_FALSE(text.StartsWith(""));
    EXPECT_FALSE(text.EndsWith(""));
    EXPECT_TRUE(text.StartsWith("ab"));
    EXPECT_TRUE(text.EndsWith("bc"));
}

TEST(String, ReplacesFromLeftToRight)
{
    struct Case {
        const char *text, *searched, *replacement, *result;
    };
    for (const Case& c : {Case{"aaa", "a", "aa", "aaaaaa"}, {"a--b--", "--", "", "ab"},
             {"abc", "", "x", "abc"}, {"", "a", "b", ""}, {"aaa", "aa", "b", "ba"}}) {
        PString text(c.text);
        text.ReplaceAll(c.searched, c.replacement);
        EXPECT_EQ(text, c.result) << c.text;
    }
}

TEST(String, Splits)
{
    using Pieces = std::vector<std::string>;
    EXPECT_EQ(split("a,,b,"), (Pieces{"a", "b"}));
    EXPECT_EQ(split(",a"), (Pieces{"", "a"}));
    EXPECT_EQ(split(""), Pieces());
    EXPECT_EQ(split("x,\"1,2\\\",3\",y"), (Pieces{"x", "\"1,2\\\",3\"", "y"}));
    EXPECT_EQ(split("a,\"open, run"), (Pieces{"a", "\"open, run"}));
}

TEST(String, DividesPaths)
{
    struct Case {
        const char *path, *folder, *name;
    };
    for (const Case& c :
        {Case{"C:\\data\\file.txt", "C:\\data", "file.txt"}, {"file.txt", "", "file.txt"}, {"C:", "C:", ""},
            {"C:/a/b", "C:/a", "b"}, {"a/b\\c", "a", "b\\c"}, {"/a", "", "a"}, {"a/", "a", ""}}) {
        EXPECT_EQ(PString(c.path).GetDirectory(), c.folder) << c.path;
        EXPECT_EQ(PString(c.path).GetFileName(), c.name) << c.path;
    }
}

TEST(String, FileNamesComeBack)
{
    PString name("a/b:c\\d \"*<>?`|\" \u00e4");
    EXPECT_EQ(name.EncodeFileName().DecodeFileName(), name);
    EXPECT_EQ(name.EncodeFilePath().DecodeFileName(), name);
    EXPECT_FALSE(name.EncodeFileName().Contains("\\"));
    EXPECT_TRUE(name.EncodeFilePath().Contains("\\"));
    EXPECT_EQ(PString("a\tb").EncodeFileName(), "a_b");
}

TEST(String, ConvertsToUtf16AndBack)
{
    PString text("\u00e4\u20ac\U0001F3B5 c");
    EXPECT_EQ(text.GetWide(), u"\u00e4\u20ac\U0001F3B5 c");
    EXPECT_EQ(PString(text.GetWide().c_str()), text);
    EXPECT_EQ(PString(u"\uFEFFab"), "ab");
    EXPECT_EQ(PString("a\xFF").GetWide(), u"a\uFFFD");
    char16_t lone_half[] = {'a', 0xD800, 0};
    EXPECT_EQ(PString(lone_half), "a\uFFFD");
}

TEST(String, ComparesWithoutCase)
{
    EXPECT_EQ(strcmp_nocase("abc", "ABD"), -1);
    EXPECT_EQ(strcmp_nocase("ab", "a"), 1);
    EXPECT_EQ(strcmp_nocase("Sus", "sUS"), 0);
    EXPECT_EQ(strcmp_nocase("\u00c9", "A"), -1);
    EXPECT_EQ(strncmp_nocase("abX", "ABy", 2), 0);
    EXPECT_EQ(strncmp_nocase("a", "b", 0), 0);
}

TEST(String, SumsWords)
{
    EXPECT_EQ(string_word_sum(""), 0);
    EXPECT_EQ(string_word_sum("abcd"), 0x64636261);
    EXPECT_EQ(string_word_sum("abcda"), 0x64636261 + 0x61);
}
