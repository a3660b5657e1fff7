#pragma once

#include "ui/paint/pixel_buffer.h"

#include <cstdint>
#include <span>
#include <stop_token>
#include <string>

// How long others may take once the user has let go.
struct DragPatience {
    int64_t answer_us = 1'000'000; // to say whether they want the files
    int64_t drop_us = 5'000'000; // to take them
};

// Drags files to wherever the user lets go of the button that is pressed now. Blocks until then, on an X
// connection of its own; nobody else may hold the pointer. True when somebody took the files.
// The image hangs on the pointer at its hot point; null = the usual pointer. A stop ends the drag as if the
// user had given up, which the Escape key also does.
bool drag_files_out(std::span<const std::string> paths, const PBufferWindow* image, int hot_x, int hot_y,
    const std::stop_token& stop, const DragPatience& patience = {});
