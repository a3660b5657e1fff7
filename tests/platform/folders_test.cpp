#include "platform/folders.h"

#include "tests/environment.h"
#include "tests/temp_folder.h"

#include <gtest/gtest.h>

using namespace platform;

TEST(Folders, DataLiesWhereTheVariableSays)
{
    EnvironmentVariable home("HOME", "/home/ann");
    EnvironmentVariable data("XDG_DATA_HOME", "/data/");
    EXPECT_EQ(public_documents_folder(), "/data");
    for (const char* unusable : {"", "relative"}) {
        EnvironmentVariable none("XDG_DATA_HOME", unusable);
        EXPECT_EQ(public_documents_folder(), "/home/ann/.local/share");
    }
}

TEST(Folders, DocumentsComeFromTheUsersSettings)
{
    TempFolder folder;
    EnvironmentVariable home("HOME", folder.Path());
    EnvironmentVariable config("XDG_CONFIG_HOME", "");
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
    EnvironmentVariable home("HOME", "/home/ann");
    EnvironmentVariable data("XDG_DATA_HOME", "/data");
    EnvironmentVariable shared("XDG_DATA_DIRS", "/opt/share/:relative::/share");
    EXPECT_EQ(font_folders(),
        (std::vector<std::string>{"/data/fonts", "/home/ann/.fonts", "/opt/share/fonts", "/share/fonts"}));
}

TEST(Folders, TheProgramKnowsWhereItLies)
{
    EXPECT_TRUE(std::filesystem::exists(library_folder() + "/platform_tests"));
}
