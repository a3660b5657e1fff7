#pragma once

#include "ui/core/elements/element.h"

class UIButton;
class UIChordController2;

// What a press on the type of a chord opens: the common types, a menu of all others, and a toggle for each
// tone. It edits the chord of its selector, which closes it before it goes itself.
class ChordTypePopup : public UIElement {
public:
    explicit ChordTypePopup(UIChordController2& selector);

    // Shows which tones the selector's chord has, and which types and tones would leave its scale.
    void ShowChord();

private:
    struct TypeButton {
        UIButton* button;
        const char* type;
    };
    struct Toggle {
        UIButton* button;
        int interval;
    };

    void AddTypeRows();
    void AddOtherButton(UIElement& row);
    void AddNotePanel();
    void PickType(const char* type);
    void PickFromMenu(UIButton& opener);
    void ToggleNote(UIButton& toggle, int interval);

    UIChordController2& selector_;
    std::vector<TypeButton> types_;
    std::vector<Toggle> toggles_;
};
