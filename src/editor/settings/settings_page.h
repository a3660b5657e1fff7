#pragma once

#include "ui/widgets/choices/menu_field.h"
#include "ui/widgets/lists/list.h"

// Builds a page that is one scrolling list of headings and rows:
//
//     SettingsPage page({.caption_width = width_of_text("The longest caption:")});
//     page.AddHeading("Help");
//     page.AddRow("Delay:", make_menu_field("Select", std::move(menu), "Its help."));
//     return page.TakeRoot();
class SettingsPage {
public:
    struct Options {
        float caption_width = 0;
        Insets margins = {16, 8, 16, 8};
        ListFlags list_flags = list_flag::none;
        const char* scroller_name = "prefscroller";
    };

    explicit SettingsPage(const Options& options);

    // The rows that follow are its children.
    void AddHeading(std::string_view text);

    // It gets the list's width. One whose height depends on that answers true from LayoutChildren.
    UIListItem& AddRow(std::unique_ptr<UIElement> content);

    // The control stands behind the page's column of captions. In a narrow window that column shrinks to
    // leave the control its least width, and its captions wrap; where that isn't enough the control goes
    // below.
    UIListItem& AddRow(std::string_view caption, std::unique_ptr<UIElement> control);

    UIList& List() { return *list_; } // good for as long as the root

    std::unique_ptr<UIElement> TakeRoot() { return std::move(root_); }

private:
    float caption_width_;
    std::unique_ptr<UIElement> root_;
    UIList* list_;
    UIListItem* heading_ = nullptr;
};

// In the system font, in pixels
float width_of_text(std::string_view text);

// A drop-down field without a caption, whose items post their messages.
std::unique_ptr<UIMenuField> make_menu_field(
    std::string_view label, std::unique_ptr<UIPopUp> menu, std::string_view help, MenuFieldFlags flags = 0);

// So that buttons below one another line up. A longer label still widens it.
void keep_at_least_as_wide(UIButton& button, float width);
