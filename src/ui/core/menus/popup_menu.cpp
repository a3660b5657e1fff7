#include "ui/core/menus/popup_menu.h"

#include "framework/objects/menu.h"
#include "ui/core/menus/menu_level.h"
#include "ui/core/menus/open_menu.h"

UIMenuItem* UIWindowBase::ShowPopupMenu(float x, float y, UIPopUp& menu)
{
    int chosen = 0;
    LayerId layer = OpenMenu::Show(*this, menu, {x, y}, [&chosen](int command_id) { chosen = command_id; });
    if (layer == LayerId::none)
        return nullptr;
    if (!WaitForLayer(layer)) {
        RemoveLayer(layer);
        return nullptr;
    }
    return chosen != 0 ? menu.FindCommand(chosen) : nullptr;
}

UIMenuItem* pop_up_menu(UIWindowBase& window, UIPopUp& menu, float x, float y)
{
    UIMenuItem* item = window.ShowPopupMenu(x, y, menu);
    return item ? menu.Choose(item) : nullptr;
}

PRect menu_item_rect(const UIMenuItem& item)
{
    if (!item.owner)
        return {0, 0, 0, 0};
    std::vector<MenuPage> pages = copy_menu(*item.owner);
    MenuLevel level(pages.front());
    for (int row = 0; row < level.Page().Count(); ++row) {
        if (level.Page()[row].command_id == item.command_id)
            return level.RowFrame(row).MovedBy(-level.RowFrame(0).left, -level.RowFrame(0).top);
    }
    return {0, 0, 0, 0};
}
