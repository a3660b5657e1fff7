#include "framework/objects/menu.h"
#include "ui/core/menus/menu_page.h"
#include "ui/core/menus/popup_menu.h"
#include "ui/paint/text/font_engine.h"

#include <gtest/gtest.h>

TEST(MenuPage, ReadsMarksAndShortcutsFromTheLabels)
{
    UIPopUp menu;
    UIMenuItem* save = menu.AddItem("Rock & [b]Roll");
    save->shortcut_key = '&';
    save->shortcut_modifiers = 2;
    menu.AddItem("")->SetLabel("R&&B &Öffnen&");
    MenuPage page = copy_menu(menu).front();
    EXPECT_EQ(page[0].label, "Rock & [b]Roll");
    EXPECT_EQ(page[0].shortcut, "Ctrl-&");
    EXPECT_EQ(page[0].marked_at, MenuEntry::none);
    EXPECT_EQ(page[1].label, "R&B Öffnen");
    EXPECT_EQ(page.MarkedWith(U'ö'), 1);
    EXPECT_EQ(page.MarkedWith('r'), MenuPage::none);
}

TEST(MenuPage, StepsPassOverWhatCannotBeChosen)
{
    UIPopUp menu;
    menu.AddSeparator();
    menu.AddItem("Bass");
    menu.AddItem("Brass")->disabled = true;
    menu.AddSubMenu("Bells", std::make_unique<UIPopUp>());
    menu.AddItem("banjo");
    menu.AddItem("Choir");
    menu.AddSeparator();
    MenuPage page = copy_menu(menu).front();
    EXPECT_EQ((std::vector{page.Next(MenuPage::none, 1), page.Next(1, 1), page.Next(5, 1), page.Next(1, -1),
                  page.Next(MenuPage::none, -1)}),
        (std::vector{1, 4, 1, 5, 5}));
    EXPECT_EQ((std::vector{page.Jump(1, 2), page.Jump(1, 50), page.Jump(5, -2), page.Jump(5, -50)}),
        (std::vector{4, 5, 1, 1}));
    EXPECT_EQ(page.NextBeginningWith(1, 'B'), 4);
    EXPECT_EQ(page.NextBeginningWith(4, 'b'), 1);
    EXPECT_EQ(MenuPage().Jump(MenuPage::none, 5), MenuPage::none);
}

TEST(MenuPage, CopiesMenusOfAnyDepth)
{
    auto menu = std::make_unique<UIPopUp>();
    int innermost = menu->AddItem("leaf")->command_id;
    for (int depth = 0; depth < 50'000; ++depth) {
        auto outer = std::make_unique<UIPopUp>();
        outer->AddSubMenu("more", std::move(menu));
        menu = std::move(outer);
    }
    EXPECT_EQ(copy_menu(*menu).back()[0].command_id, innermost);
}

TEST(MenuPage, AnItemsRectangleCountsFromTheFirstRow)
{
    PFontEngine& fonts = PFontEngine::Instance();
    UIPopUp menu;
    menu.AddItem("The widest label");
    menu.AddSeparator();
    float row = fonts.GetLineHeight();
    auto width = static_cast<float>(fonts.GetTextSize("AAAAThe widest label").width + 20);
    EXPECT_EQ(menu_item_rect(*menu.AddItem("Last")), PRect(0, row + 16, width, 2 * row + 16));
    EXPECT_EQ(menu_item_rect(UIMenuItem("Alone")), PRect(0, 0, 0, 0));
}
