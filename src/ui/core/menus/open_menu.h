#pragma once

#include "ui/core/menus/menu_page.h"
#include "ui/core/window/window.h"

#include <memory>

class MenuLevel;

// A menu while it is open: a pop-up layer for each level, and what pointer and keys do to them. Its layers
// keep it alive.
class OpenMenu : public std::enable_shared_from_this<OpenMenu> {
public:
    // Gets the command id of the chosen item, when the layers are gone. It never waits.
    using Chosen = std::function<void(int command_id)>;

    // Gives the layer of the first level, whose removal closes all; none for an empty menu.
    static LayerId Show(UIWindowBase& window, const UIPopUp& menu, PPoint at, Chosen on_chosen);

    OpenMenu(UIWindowBase& window, const UIPopUp& menu, Chosen on_chosen);

private:
    class WatchingLevel;

    struct Level {
        LayerId layer;
        MenuLevel* view;
    };

    // A row of one of the open levels.
    struct Place {
        int depth = -1; // outside the menu
        int row = MenuPage::none;

        bool operator==(const Place&) const = default;
    };

    // Levels
    MenuLevel& View(int depth) const { return *levels_[static_cast<size_t>(depth)].view; }
    int Innermost() const { return static_cast<int>(levels_.size()) - 1; }
    PRect Monitor() const;
    std::unique_ptr<MenuLevel> MakeLevel(int page);
    LayerId AddLevel(std::unique_ptr<MenuLevel> view, PPoint at);
    void CloseFrom(int depth);
    void Select(Place place);
    void OpenSubMenu(Place place);
    void Choose(Place place);

    // Pointer
    Place PlaceAt(PPoint at) const;
    bool IsOnTheWayToSubMenu(Place place, PPoint at) const;
    void OpenAfterRest(Place place);
    void PointerMoved(PPoint at);
    void Pressed(PPoint at);
    void Released(PPoint at);

    // Keys
    void Key(const KeyEvent& key);
    void Right();
    void Letter(const KeyEvent& key);
    void GoTo(int row);
    void Enter(int row);

    UIWindowBase& window_;
    const std::vector<MenuPage> pages_;
    const Chosen on_chosen_;
    std::vector<Level> levels_; // each but the last has the row highlighted that opened the next
    const PPoint opened_at_; // the pointer's place
    PPoint pointer_;
    Place hovered_;
    bool release_chooses_ = false; // not that of the opening press, while the pointer hasn't moved
    TimerId rest_timer_ = TimerId::none;
};
