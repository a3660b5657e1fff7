#pragma once

#include "framework/list.h"
#include "framework/objects/message.h"
#include "framework/objects/object_data_item.h"

struct UIPopUp;

// One line of a menu and what happens when it is chosen. Whoever shows the menu reads it anew at every
// opening.
struct UIMenuItem {
    using Handler = std::function<void(UIMenuItem*)>;

    PString label; // "-" = a line between others
    bool checked = false;
    bool disabled = false;
    const int command_id = NextCommandId(); // no other item of the process ever has it

    char shortcut_key = 0;
    int shortcut_modifiers; // 1 Shift, 2 Ctrl, 4 Alt, 8 Option

    std::unique_ptr<UIPopUp> submenu;
    UIPopUp* owner = nullptr; // the menu that it was added to

    // The first of these that is there gets the choice: the item's handler, its menu's handler, or whoever
    // opened the menu, who posts the message.
    Handler handler;
    std::optional<PMessage> message;
    ObjectDataItem value;

    // Only for menus that show a choice:
    bool inactive = false; // choosing it does nothing
    bool keeps_selection = false; // choosing it leaves the check mark and the caption alone

    // For a code alone pass PMessage(code): a plain number is a value.
    explicit UIMenuItem(const PString& item_label);
    UIMenuItem(const PString& item_label, const PMessage& item_message);
    UIMenuItem(const PString& item_label, Handler item_handler);
    UIMenuItem(const PString& item_label, const ObjectDataItem& item_value);
    ~UIMenuItem();

    bool IsSeparator() const { return label == "-"; }

    // With a sub-menu: every item in it, at any depth.
    void SetChecked(bool is_checked);

    // "&" in it marks the letter behind it, while a label from a constructor is shown as it is.
    void SetLabel(const PString& new_label);

    // The label, and behind a tab the shortcut: "Cut\tCtrl-X". "&&" stands for "&".
    PString DisplayText() const;

private:
    static int NextCommandId();

    bool marks_letters_ = false;
};

// A menu. It owns its items, and they own their sub-menus, which may be nested without limit.
struct UIPopUp {
    // Gets the chosen items that have no handler of their own.
    UIMenuItem::Handler handler;

    TObjectList<UIMenuItem*> items;
    UIPopUp* parent = nullptr; // the menu of which this is a sub-menu

    UIPopUp() = default;
    UIPopUp(const UIPopUp&) = delete;
    UIPopUp& operator=(const UIPopUp&) = delete;
    ~UIPopUp();

    // Adding at the end

    // Takes what the constructors of an item take.
    template <typename... Arguments> UIMenuItem* AddItem(const PString& label, Arguments&&... arguments)
    {
        UIMenuItem* item =
            items.Add(std::make_unique<UIMenuItem>(label, std::forward<Arguments>(arguments)...));
        item->owner = this;
        return item;
    }
    UIMenuItem* AddSubMenu(const PString& label, std::unique_ptr<UIPopUp> submenu);
    void AddSeparator();

    void DeleteFirstItem();

    UIMenuItem* ItemAt(int index) const { return items.ItemAt(index); } // null outside the menu

    // The first one in the order in which they are seen, in sub-menus too; or null.
    UIMenuItem* FindChecked() const;
    UIMenuItem* FindCommand(int command_id) const;

    // Passes a chosen item on. Gives null when its own handler took it or nothing was chosen.
    UIMenuItem* Choose(UIMenuItem* item);
};
