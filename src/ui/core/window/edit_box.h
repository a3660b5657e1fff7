#pragma once

#include "framework/geometry.h"
#include "framework/string.h"

struct KeyEvent;
struct PBufferWindow;

// What the window needs of the box in which text is typed. The window owns it, paints it above all layers,
// gives it the keys and the presses inside it, and ends the edit: see UIWindowBase::OpenEditBox().
// It may be deleted during any wait of its own, so it does not follow a drag itself.
class EditBox {
public:
    enum class KeyResult {
        taken,
        accept, // Enter
        cancel, // Escape
        accept_and_pass_on, // a shortcut of the editor
    };

    virtual ~EditBox() = default;

    virtual PString Text() const = 0;
    virtual PRect Frame() const = 0;
    virtual void Draw(PBufferWindow& buffer) = 0;

    // Its owner has moved by this much.
    virtual void MoveBy(float x, float y) = 0;

    // Never waits.
    virtual KeyResult Key(const KeyEvent& key) = 0;

    // While it waits for the clipboard's answer, the window holds the next keys back.
    virtual bool IsPasting() const { return false; }

    // A press inside it, then each place of the pointer until the release.
    virtual void Press(PPoint at, int button, int clicks, int modifiers) = 0;
    virtual void DragTo(PPoint at) = 0;
    virtual void Wheel(float delta, int modifiers) { }
};
