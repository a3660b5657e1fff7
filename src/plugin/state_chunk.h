#pragma once

#include "framework/buffer.h"

// Where the editor's window was, in pixels. Projects keep it as it is.
struct WindowPlace {
    int width = 1000;
    int height = 600;
    int left = 30;
    int top = 30;

    bool operator==(const WindowPlace&) const = default;
};

// What the host keeps in its project: the window's place, and the state of the phrase as bytes.
void write_state_chunk(PBuffer& chunk, const WindowPlace& place, std::span<const uint8_t> state);

// Whether a chunk is more than a place, which hosts may have filled up with zeros.
bool may_hold_phrase(std::span<const uint8_t> chunk);

// Reads one from `start` on, in the older form without a place, too. Gives the position behind it; 0 when
// there is none, -1 when it is cut off. Then the state is empty, but the place may have been read.
int read_state_chunk(PBuffer& chunk, int start, WindowPlace& place, std::span<const uint8_t>& state);
