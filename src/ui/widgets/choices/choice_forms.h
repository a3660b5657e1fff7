#pragma once

#include "ui/core/elements/element.h"

class UIButton;
class UIButtonGroup;
class UIMenuField;
class UIString;

// How the entries of a choice relate to its value.
enum class ChoiceMode {
    single = 1, // it is the value of one of them
    own_flags = 2, // it is not used: each entry is on or off by its own flag
    bits = 3, // each entry stands for some of its bits
};

// A set of the switches below: the forms that a choice may take, and their looks.
using ChoiceStyle = uint32_t;

namespace choice_style {

constexpr ChoiceStyle buttons = 0x4; // in one row
constexpr ChoiceStyle wrapping_buttons = 0x8; // in rows, down to half their width
constexpr ChoiceStyle stacking_buttons = 0x10; // in rows, down to one button in each
constexpr ChoiceStyle menu = 0x2;
constexpr ChoiceStyle check_box = 0x1; // for one or two entries; on stands for the last
constexpr ChoiceStyle labelled_check_box = 0x20; // the same, with the caption as its label
constexpr ChoiceStyle buttons_or_menu = buttons | menu;

constexpr ChoiceStyle tight_group = 0x100; // see UIButtonGroup::Options for these three
constexpr ChoiceStyle flat_buttons = 0x400;
constexpr ChoiceStyle row_font = 0x1000;
constexpr ChoiceStyle tight_buttons = 0x800; // little room around their labels, whatever the group's looks
constexpr ChoiceStyle steady_menu = 0x200; // a new label asks for no layout

} // namespace choice_style

// What the forms know of an entry. Subclasses add its value.
struct ChoiceEntry {
    bool flag = false; // for ChoiceMode::own_flags
    PString label;
};

// A choice control without the type of its value: a caption, and the same entries as a bar of buttons, a
// drop-down field and a check box. Of the forms that its style allows it shows the widest that fits, and the
// narrowest while none does. The forms are made anew after each layout request on the control itself.
class ChoiceForms : public UIElement {
public:
    enum class Form { none, buttons, menu, check_box };

    // Set these before the first layout.
    PString caption;
    float caption_width = -1; // above 0: at least so much lies in front of the form

    Form ShownForm() const { return shown_; }

    // Shows the value and the labels in all forms. New entries get their buttons with the next building.
    void RefreshControls();
    void BuildControls();

    void ComputeNaturalSize() override;
    bool LayoutChildren(float width, float height) override;
    void RefreshMetrics() override;

    // Disabling reaches the form that is shown, or before the first layout all that will be built.
    void SetEnabled(bool enabled) override;

protected:
    ChoiceForms(ChoiceMode mode, ChoiceStyle style);

    // What the user's choice of an entry does to the value.
    enum class Change { take_value, clear_value, set_bits, clear_bits, flip_bits };

    virtual int CountEntries() const = 0;
    virtual ChoiceEntry& EntryAt(int index) = 0;
    virtual bool HasValueOf(int entry) const = 0;
    virtual bool HasBitsOf(int entry) const = 0; // any of them

    // Stores the new value and tells the owner, who may delete the control.
    virtual void ChangeValue(int entry, Change change) = 0;

    // Called at each layout when there is a caption; it is cramped when it leaves next to no room. True when
    // that has changed something. This one hides a cramped caption.
    virtual bool MakeRoomForCaption(UIString& shown_caption, bool is_cramped);

private:
    bool Allows(ChoiceStyle any) const { return (style_ & any) != 0; }
    UIElement* ElementOf(Form form) const;

    void BuildCaption();
    void MeasureCaption();
    void BuildButtons();
    void BuildMenu();
    void BuildCheckBox();
    void PrepareForm(Form form);

    bool IsOn(int entry);
    void RefreshButtons();
    void RefreshMenu();

    void OnValueButton(int entry, bool is_on);
    void OnMenuChoice(int entry);
    void OnCheckBox(bool is_on);

    float WidthNeededBy(Form form) const;
    Form FormFor(float room) const;
    bool ShowForm(Form form);

    const ChoiceMode mode_;
    const ChoiceStyle style_;
    Form shown_ = Form::none;
    bool builds_disabled_ = false;

    // Children
    WeakElement<UIString> caption_;
    WeakElement<UIButtonGroup> buttons_;
    WeakElement<UIMenuField> field_;
    WeakElement<UIButton> check_box_;
};
