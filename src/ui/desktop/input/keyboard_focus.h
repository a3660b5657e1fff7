#pragma once

#include "ui/desktop/input/input_events.h"

#include <optional>

struct _XDisplay;

// The keyboard belongs to the host. A window borrows it while text is edited, and gives it back to whoever
// had it. On the user-interface thread; times are those of platform::steady_us().
class KeyboardFocus {
public:
    KeyboardFocus(_XDisplay* display, NativeHandle window, NativeHandle host)
        : display_(display), window_(window), host_(host)
    {
    }

    // Takes effect in Settle().
    void Want(bool is_wanted);

    // What happened in the window. Window managers give the keyboard to the host at each click, a moment
    // before or after the window hears of the button.
    void NoteButton(int64_t now_us);
    void NoteFocusEvent(int64_t now_us);

    // Takes or returns the keyboard as wanted. Tells whether the window has it, when that has changed for
    // good. Not while a button is held: when the keyboard changes hands, SDL lets go of the pointer.
    std::optional<FocusChange> Settle(int64_t now_us);

    void Return();

private:
    void Take();
    NativeHandle Holder(int* revert_to = nullptr) const;

    _XDisplay* display_;
    NativeHandle window_;
    NativeHandle host_;
    NativeHandle holder_before_ = 0;
    int revert_before_ = 0;

    bool is_wanted_ = false;
    bool is_settled_ = true;
    bool has_focus_ = false; // as last told
    int64_t button_us_ = INT64_MIN;
    std::optional<int64_t> focus_event_us_; // that Settle() has still to look into
};
