#pragma once

#include "ui/paint/pixel_buffer.h"

#include <vector>

// Pixels on their way to another thread: a part of a buffer, at the same coordinates.
class PixelCopy {
public:
    PixelCopy() = default;
    PixelCopy(const PBufferWindow& source, const PRect& part);

    PBufferWindow View(); // without area when there are none

private:
    PRect area_ = {0, 0, 0, 0};
    std::vector<uint32_t> pixels_;
};
