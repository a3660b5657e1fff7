#include "platform/folders.h"

#include "tests/temp_folder.h"

#include <gtest/gtest.h>

using namespace platform;

namespace {

// Changes a variable of the environment for one test.
class Variable {
public:
    Variable(const char* name, const std::string& value) : name_(name)
    {
        if (const char* before = getenv(name)) {
            was_set_ = true;
            before_ = before;
        }
        setenv(name, value.c_str(), 1);
    }
    ~Variable() { was_set_ ? setenv(name_, before_.c_str(), 1) : unsetenv(name_); }

private:
    const char* name_;
    bool was_set_ = false;
    std::string before_;
};

}

TEST(Folders, DataLiesWhereTheVariableSays)
{
    Variable home("HOME", "/home/ann");
    Variable data("XDG_DATA_HOME", "/data/");
    EXPECT_EQ(public_documents_folder(), "/data");
    for (const char* unusable : {"", "relative"}) {
        Variable none("XDG_DATA_HOME", unusable);
        EXPECT_EQ(public_documents_folder(), "/home/ann/.local/share");
    }
}

TEST(Folders, DocumentsComeFromTheUsersSettings)
{
    TempFolder folder;
    Variable home("HOME", folder.Path());
    Variable config("XDG_CONFIG_HOME", "");
    EXPECT_EQ(documents_folder(), "");

    std::filesystem::create_directory(folder / "My \"Docs\"");
    folder.Write(".config/user-dirs.dirs",
        "# comment\nXDG_MUSIC_DIR=\"$HOME/Music\"\nXDG_DOCUMENTS_DIR=\"$HOME/My \\\"Docs\\\"\"\n");
    EXPECT_EQ(documents_folder(), folder / "My \"Docs\"");

    folder.Write(".config/user-dirs.dirs", "XDG_DOCUMENTS_DIR=\"$HOME/gone\"\n");
    EXPECT_EQ(documents_folder(), "");
}

TEST(Folders, FontsOfTheUserComeFirst)
{
    Variable home("HOME", "/home/ann");
    Variable data("XDG_DATA_HOME", "/data");
    Variable shared("XDG_DATA_DIRS", "/opt/share/:relative::/share");
    EXPECT_EQ(font_folders(),
        (std::vector<std::string>{"/data/fonts", "/home/ann/.fonts", "/opt/share/fonts", "/share/fonts"}));
}

TEST(Folders, TheProgramKnowsWhereItLies)
{
    EXPECT_TRUE(std::filesystem::exists(library_folder() + "/platform_tests"));
}
