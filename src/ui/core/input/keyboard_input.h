#pragma once

#include "ui/desktop/input/input_events.h"
#include "ui/desktop/input/keyboard_use.h"

#include <deque>
#include <mutex>

struct Layer;
struct WindowParts;

// Where a window's keys go, and when it borrows the keyboard from the host. A key goes to the edit box, else
// to the topmost layer that listens to keys, else to the looper's handlers; one that nobody takes goes back
// to the host. What is typed into a dialog gets no further than that.
class KeyboardInput {
public:
    explicit KeyboardInput(WindowParts& parts) : parts_(parts) { }

    // From any thread
    void NoteKey(const KeyEvent& key);
    void NoteFocus(FocusChange change);

    // With the lock

    // One key for each frame: what it begins may decide where the next one goes.
    void DeliverNoted();

    void SetCapture(bool is_captured);
    bool IsCaptured() const { return is_captured_; }
    bool HasFocus() const { return has_focus_; }

    // Borrows or returns the keyboard. Each frame does it too, for layers that have come or gone.
    void UpdateBorrowing();
    void Reset();

private:
    void Deliver(const KeyEvent& key);
    void DeliverToEditBox(const KeyEvent& key);
    void DeliverToLayer(const Layer& listener, const KeyEvent& key);
    void PostToLooper(const KeyEvent& key);
    void ChangeFocus(FocusChange change);
    void TellOwner(bool has_keyboard);

    WindowParts& parts_;
    std::mutex noted_mutex_;
    std::deque<KeyEvent> noted_;
    bool has_focus_ = false;
    bool is_captured_ = false;
    KeyboardUse use_ = KeyboardUse::none;
};
