#pragma once

#include "ui/core/input/cursors.h"

#include <utility>

// The look that an element gives the pointer over some of its places. It puts the arrow back only after it
// has taken it away. Hide it at a press, and when the element leaves its window.
class HoverCursor {
public:
    explicit HoverCursor(CursorKind kind) : kind_(kind) { }

    void Show(UIWindowBase* window, bool shows)
    {
        if (std::exchange(is_shown_, shows) || shows)
            ui_set_cursor(shows ? kind_ : CursorKind::arrow, window);
    }
    void Hide(UIWindowBase* window) { Show(window, false); }

private:
    CursorKind kind_;
    bool is_shown_ = false;
};
