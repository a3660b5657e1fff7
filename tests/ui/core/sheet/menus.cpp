#include "framework/objects/menu.h"
#include "tests/test_window.h"
#include "tests/ui/core/sheet/scenes.h"
#include "ui/core/menus/open_menu.h"
#include "ui/desktop/input/keyboard.h"

void show_menus(TestWindow& test)
{
    UIPopUp menu;
    for (auto [label, key] : {std::pair{"Cut", 'X'}, {"Copy", 'C'}, {"Paste", 'V'}}) {
        UIMenuItem* item = menu.AddItem(label);
        item->shortcut_key = key;
        item->shortcut_modifiers = ModifierKey::ctrl;
        item->disabled = key == 'V';
    }
    menu.AddSeparator();
    auto scales = std::make_unique<UIPopUp>();
    for (const char* name : {"Major", "Harmonic Minor", "Rhythm & Blues", "[b]Phrygian"})
        scales->AddItem(name);
    scales->ItemAt(1)->checked = true;
    menu.AddSubMenu("&Scale", std::move(scales));
    menu.AddItem("Snap to Grid")->checked = true;
    auto lengths = std::make_unique<UIPopUp>();
    lengths->AddItem("1 Bar");
    menu.AddSubMenu("Length", std::move(lengths));

    OpenMenu::Show(test.Window(), menu, {10, 10}, [](int) {});
    test.Settle();
    test.Type("s");
}
