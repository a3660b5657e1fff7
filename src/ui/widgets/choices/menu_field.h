#pragma once

#include "framework/objects/menu.h"
#include "ui/widgets/buttons/button.h"

// A set of the switches below: what a choice does to the menu of a UIMenuField, and what its label shows.
using MenuFieldFlags = uint32_t;

namespace menu_field_flag {

// Check marks
constexpr MenuFieldFlags checks_one = 0x1; // of the whole menu
constexpr MenuFieldFlags checks_one_per_menu = 0x8000; // each sub-menu is a choice of its own
constexpr MenuFieldFlags toggles_items = 0x800;

// The label. Without these it stays what it is.
constexpr MenuFieldFlags shows_checked = 0x2; // after UpdateCaption; `checks_one` does so too
constexpr MenuFieldFlags lists_checked = 0x1000; // "Kick, Snare"
constexpr MenuFieldFlags lists_leading_items = 0x2000; // those before the first separator
constexpr MenuFieldFlags counts_leading_items = 0x4000; // with the last: "(2) Kick, Snare"

// The usual field: it shows what was chosen, and its menu opens with that item under the pointer.
constexpr MenuFieldFlags single_choice = checks_one | shows_checked;
constexpr MenuFieldFlags cuts_at_parenthesis = 0x10; // with the last: "Dorian (minor)" shows as "Dorian "

// Its place
constexpr MenuFieldFlags opens_on_caption = 0x4; // else only presses in its box count
constexpr MenuFieldFlags fills_width = 0x20000;
constexpr MenuFieldFlags may_shorten_label = 0x40000; // the label doesn't decide its minimum width

} // namespace menu_field_flag

// A drop-down field: a press opens its menu. A choice goes to the item's own handler if it has one. Else it
// moves the check marks and the label, and goes to `on_select`, or without that the item's message is posted.
class UIMenuField : public UIButton {
public:
    using Selected = std::function<void(UIMenuField&, UIMenuItem&)>;

    // Without a menu it gets an empty one.
    explicit UIMenuField(std::unique_ptr<UIPopUp> menu = {}, MenuFieldFlags flags = 0);
    UIMenuField(float room_for_caption, std::string_view caption, std::string_view label,
        std::unique_ptr<UIPopUp> menu, MenuFieldFlags flags, Selected selected = {});

    // Its items may be changed or made anew at any time, also while it is open.
    UIPopUp& GetMenu() { return *menu_; }

    // Makes the label anew from the menu, as the flags say.
    void UpdateCaption();
    void SetCaptionText(std::string_view label) { SetLabel(label); }

    void MouseDown(const MouseEvent& press) override;

    std::function<void(UIPopUp&)> on_open; // at every press, to fill the menu or set its check marks
    Selected on_select;

private:
    bool Is(MenuFieldFlags all) const { return (field_flags_ & all) == all; }
    bool ShowsCheckedItem() const { return (field_flags_ & menu_field_flag::single_choice) != 0; }
    PPoint MenuCorner() const;
    void MoveCheckMarks(UIMenuItem& chosen);
    void ShowItem(const UIMenuItem& item);
    void Report(UIMenuItem& chosen);

    std::unique_ptr<UIPopUp> menu_;
    MenuFieldFlags field_flags_;
};
