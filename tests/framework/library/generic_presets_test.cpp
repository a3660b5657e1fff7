#include "framework/library/generic_presets.h"
#include "tests/temp_folder.h"

#include <gtest/gtest.h>

namespace {

PBuffer state_of(std::string_view text)
{
    PBuffer state;
    state.WriteBytes(text.data(), static_cast<int>(text.size()));
    return state;
}

// "name=state" for each
std::string list(const GenericPresetManager& manager, const PString& group = {})
{
    std::string text;
    for (const GenericPreset& listed : manager.GetPresetsOfGroup(group)) {
        PBuffer state = manager.FindPreset(listed.group, listed.name)->state;
        text += listed.name + "=" + state.ReadString() + " ";
    }
    return text;
}

}

TEST(GenericPresets, WhatIsSavedIsThereAtTheNextStart)
{
    TempFolder folder;
    GenericPresetManager manager(folder / "a/b", "pre");
    for (const char* name : {"b", "A", "a", "x/y: z", ".hidden", "gone"})
        EXPECT_EQ(manager.SavePreset({}, name, state_of(name)), 0);
    manager.SavePreset({}, "b", state_of("new"));
    manager.RemovePreset({}, "gone");
    manager.RemovePreset({}, "never there");
    const std::string saved = ".hidden=.hidden A=A a=a b=new x/y: z=x/y: z ";
    EXPECT_EQ(list(manager), saved);
    EXPECT_EQ(folder.Read("a/b/b.pre"), "new");

    manager.SetPresetState({}, "in memory", state_of("1"));
    folder.Write("a/b/other.txt", "2");
    folder.Write("a/b/folder.pre/inner.pre", "3");
    std::filesystem::create_symlink(folder / "nothing", folder / "a/b/unreadable.pre");
    EXPECT_EQ(list(GenericPresetManager(folder / "a/b", "pre")), saved);
}

TEST(GenericPresets, AGroupHasItsOwnAndThoseOfNone)
{
    TempFolder folder;
    GenericPresetManager manager(folder / "presets", "pre");
    manager.SavePreset({}, "b", state_of("all"));
    manager.SavePreset("Drums", "a", state_of("drums"));
    manager.SavePreset("../up", "c", state_of("up"));
    manager.SavePreset("..", "d", state_of("dots"));
    EXPECT_EQ(list(manager, "Drums"), "a=drums b=all ");
    EXPECT_EQ(list(manager), "b=all ");
    EXPECT_FALSE(manager.FindPreset("Drums", "b"));
    EXPECT_EQ(folder.Read("presets/Drums/a.pre"), "drums");
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), 1);
}

TEST(GenericPresets, OneThatCannotBeWrittenIsNotListed)
{
    TempFolder folder;
    GenericPresetManager manager(folder.Write("file", "") + "/presets", "pre");
    manager.SetPresetState({}, "b", state_of("old"));
    EXPECT_EQ(manager.SavePreset({}, "a", state_of("1")), -1);
    EXPECT_EQ(manager.SavePreset({}, "b", state_of("new")), -1);
    EXPECT_EQ(list(manager), "b=old ");
}
