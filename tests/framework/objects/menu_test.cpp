#include "framework/objects/menu.h"

#include <gtest/gtest.h>

TEST(Menu, ShowsLabelsWithTheirShortcuts)
{
    UIMenuItem item("Save");
    EXPECT_EQ(item.DisplayText(), "Save");
    item.shortcut_key = 'S';
    item.shortcut_modifiers = 2 | 1;
    EXPECT_EQ(item.DisplayText(), "Save\tCtrl-Shift-S");
    item.shortcut_key = '\r';
    item.shortcut_modifiers = 8 | 4;
    EXPECT_EQ(item.DisplayText(), "Save\tAlt-Option-Enter");
}

TEST(Menu, KeepsAmpersandsOfFirstLabelsOnly)
{
    UIPopUp menu;
    UIMenuItem* item = menu.AddItem("Drums & bass");
    EXPECT_EQ(item->DisplayText(), "Drums && bass");
    item->SetLabel("&Drums");
    EXPECT_EQ(item->DisplayText(), "&Drums");
    EXPECT_EQ(menu.AddSubMenu("&More", std::make_unique<UIPopUp>())->DisplayText(), "&More");
}

TEST(Menu, MakesItemsFromWhatTheyDo)
{
    UIPopUp menu;
    EXPECT_EQ(menu.AddItem("message", PMessage(7))->message->what, 7u);
    EXPECT_EQ(menu.AddItem("value", 5)->value.Get<int32_t>(), 5);
    EXPECT_TRUE(menu.AddItem("handler", [](UIMenuItem*) {})->handler);
    EXPECT_EQ(menu.ItemAt(0)->owner, &menu);
    EXPECT_EQ(menu.ItemAt(3), nullptr);
    menu.AddSeparator();
    int separator_id = menu.ItemAt(3)->command_id;
    EXPECT_EQ(menu.AddItem("next")->command_id, separator_id + 1);
    menu.DeleteFirstItem();
    EXPECT_EQ(menu.ItemAt(0)->label, "value");
    EXPECT_EQ(menu.FindCommand(separator_id)->label, "-");
}

TEST(Menu, ChecksAndFindsItemsInSubMenus)
{
    UIPopUp menu;
    UIMenuItem* more = menu.AddSubMenu("more", std::make_unique<UIPopUp>());
    UIMenuItem* last = menu.AddItem("last");
    UIMenuItem* inner = more->submenu->AddItem("inner");
    last->SetChecked(true);
    EXPECT_EQ(menu.FindChecked(), last);
    more->SetChecked(true);
    EXPECT_FALSE(more->checked);
    EXPECT_EQ(menu.FindChecked(), inner);
    EXPECT_EQ(more->submenu->parent, &menu);
    more->SetChecked(false);
    last->SetChecked(false);
    EXPECT_EQ(menu.FindChecked(), nullptr);
}

TEST(Menu, PassesChoicesOn)
{
    std::string calls;
    UIPopUp menu;
    menu.handler = [&](UIMenuItem*) { calls += "menu "; };
    UIMenuItem* own = menu.AddItem("own", [&](UIMenuItem*) { calls += "item "; });
    UIMenuItem* plain = menu.AddItem("plain");
    EXPECT_EQ(menu.Choose(own), nullptr);
    EXPECT_EQ(menu.Choose(plain), plain);
    EXPECT_EQ(menu.Choose(nullptr), nullptr);
    EXPECT_EQ(calls, "item menu ");
}

TEST(Menu, MayBeNestedWithoutLimit)
{
    auto menu = std::make_unique<UIPopUp>();
    menu->AddItem("innermost")->SetChecked(true);
    for (int i = 0; i < 100000; i++) {
        auto outer = std::make_unique<UIPopUp>();
        outer->AddSubMenu("more", std::move(menu));
        menu = std::move(outer);
    }
    EXPECT_EQ(menu->FindChecked()->label, "innermost");
    menu->ItemAt(0)->SetChecked(false);
    EXPECT_EQ(menu->FindChecked(), nullptr);
}
