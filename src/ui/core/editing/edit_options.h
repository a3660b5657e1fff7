#pragma once

// How the box behaves in which a text is typed in place.
struct EditOptions {
    bool single_line = true; // then all text is selected at the start
    bool centred = false; // a single line only
    bool has_edge = false; // for a box that lies in no frame of its owner

    // For several lines:
    bool select_all = false; // at the start
    bool wraps = false; // else long lines scroll
    bool vertical_bar = false;
    bool horizontal_bar = false;
    bool enter_breaks_line = false; // else Enter ends the edit
};
