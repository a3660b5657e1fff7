#pragma once

#include "framework/geometry.h"

class UIWindowBase;
struct UIMenuItem;
struct UIPopUp;

// Shows the menu with its top left corner at this point of the window, waits for the choice and passes it on
// to the handlers. Null when nothing was chosen or the item's own handler took it. Items may be made anew
// while the menu is open; the menu itself must stay.
UIMenuItem* pop_up_menu(UIWindowBase& window, UIPopUp& menu, float x, float y);

// Where the item's row lies when its menu is shown, from the top left corner of the first row. All zero for
// an item that is in no menu.
PRect menu_item_rect(const UIMenuItem& item);
