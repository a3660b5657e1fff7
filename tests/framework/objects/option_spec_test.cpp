#include "framework/objects/option_spec.h"

#include <gtest/gtest.h>

namespace {

std::string choices_of(const UIspec& spec)
{
    std::string choices;
    for (const auto& choice : spec.choices) {
        std::string value =
            choice->value_type == UIspec::text ? choice->value.text : std::to_string(choice->value.integer);
        choices += std::string(choice->label.View()) + "=" + value + " ";
    }
    return choices;
}

}

TEST(OptionSpec, ListsChoicesUpToTheHelpText)
{
    UIspec spec = UIspec::BuildIntChoices("Size:", -2, "Small", -1, "Large", 2, ":How large it is");
    EXPECT_EQ(spec.kind, 50);
    EXPECT_STREQ(spec.caption, "Size:");
    EXPECT_EQ(spec.caption_width, -2);
    EXPECT_EQ(choices_of(spec), "Small=-1 Large=2 ");
    EXPECT_STREQ(spec.help_text, "How large it is");

    EXPECT_EQ(UIspec::BuildIntChoices51("", 0, "a", 1, ":help").kind, 51);
    EXPECT_EQ(choices_of(UIspec::BuildPointerChoices("", 0, "None", "", "A", "a4", nullptr)), "None= A=a4 ");
}

TEST(OptionSpec, EndsAtTheFirstMissingLabel)
{
    const char* missing = nullptr;
    UIspec spec = UIspec::BuildIntChoices("", 0, "a", 1, missing, 2, "c", 3, ":help");
    EXPECT_EQ(choices_of(spec), "a=1 ");
    EXPECT_EQ(spec.help_text, nullptr);
    spec = UIspec::BuildIntChoices("", 0, ":a", 1, ":help", 2, "c", 3, nullptr);
    EXPECT_EQ(choices_of(spec), ":a=1 ");
    EXPECT_STREQ(spec.help_text, "help");
    EXPECT_EQ(choices_of(UIspec::BuildIntChoices("", 0, nullptr, 1, nullptr)), "=1 ");
}

TEST(OptionSpec, SharesItsChoicesWithCopies)
{
    UIspec spec = UIspec::BuildIntChoices("", 0, "a", 1, nullptr);
    UIspec copy = spec;
    copy.choices.push_back(spec.choices[0]);
    EXPECT_EQ(spec.choices.size(), 1u);
    EXPECT_EQ(copy.choices[0], spec.choices[0]);
}
