#pragma once

// Menus whose rows are elements, and which don't make their caller wait:
//
//     auto menu = std::make_shared<popup_menu_info>();
//     menu->AddRow("1/8", [](UIMenuItem2&) { ... })->SetValue(true);
//     popup_menu_show(menu, *this, press.at.x, press.at.y);

#include "ui/core/layers/layer.h"
#include "ui/widgets/panels/background.h"

struct popup_menu_info;

// A row of such a menu. The label "-" makes it a separator.
class UIMenuItem2 : public UIBackground {
public:
    using Handler = std::function<void(UIMenuItem2&)>;

    explicit UIMenuItem2(const PString& label, Handler row_handler = {});

    const PString& Label() const { return label_.Text(); }
    bool IsSeparator() const { return Label() == "-"; }

    bool IsChecked() const { return is_checked_; }
    void SetValue(bool is_checked);

    void Draw(PBufferWindow& buffer) override;
    void MouseDown(const MouseEvent& press) override;
    void MouseOver(PPoint at, Hover hover, PMessage* drag) override;
    void OnDetachedFromWindow() override;
    void UpdatePreferredSize() override;

    Handler handler;
    popup_menu_info* menu = nullptr; // which owns the row

private:
    float LeftMargin() const;

    PStyledText label_;
    bool is_checked_ = false;
    bool is_hovered_ = false;
};

// The rows of a menu. It can be opened again and again.
struct popup_menu_info : std::enable_shared_from_this<popup_menu_info> {
    popup_menu_info();
    ~popup_menu_info();

    UIMenuItem2* AddRow(const PString& label, UIMenuItem2::Handler handler = {});

    std::vector<std::unique_ptr<UIMenuItem2>> rows; // lent to the window while the menu is open
    std::shared_ptr<PFont> font;
    float left_margin = size_unknown;

    // While it is open
    struct Opening {
        UIWindowBase* window;
        LayerId layer;
        WeakElement<> opener;
        UIMenuItem2::Handler completion;
    };
    std::optional<Opening> opening;
};

// Opens the menu with its top left corner at this point of the opener's window, and returns at once. The next
// press closes it. If that is on a row, the row's handler and then the completion are called, on the input
// worker and only while the opener lives. Escape closes it too, and so does the opener's leaving the window.
void popup_menu_show(const std::shared_ptr<popup_menu_info>& menu, UIElement& opener, float x, float y,
    UIMenuItem2::Handler completion = {});

// What a press on the row does. Nothing while the menu is closed.
void popup_menu_choose(popup_menu_info& menu, UIMenuItem2& row);

void popup_menu_close(popup_menu_info& menu);

// From the left of a row to its label, in pixels.
float popup_menu_left_margin(popup_menu_info& menu);
