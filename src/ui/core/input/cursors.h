#pragma once

#include "ui/core/window/window.h"

// What the pointer looks like over this window from now on. An element passes its Window(), which may be
// null.
inline void ui_set_cursor(CursorKind kind, UIWindowBase* window)
{
    if (window)
        window->SetCursor(kind);
}

// Takes the last change back: for the end of a drag that had a cursor of its own.
inline void ui_refresh_cursor(UIWindowBase* window)
{
    if (!window)
        return;
    const CursorKind before = window->GetPreviousCursor();
    window->SetCursor(before);
    window->SetCursor(before); // now it is the previous one too: another call doesn't bring the drag's back
}
