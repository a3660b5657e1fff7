#pragma once

#include <cstdint>

// A four-character code such as fourcc("PMSG"): message codes, field types, chunk tags.
// Stored little-endian, so our own files contain its characters in reverse order.
consteval uint32_t fourcc(const char (&text)[5])
{
    uint32_t code = 0;
    for (int i = 0; i < 4; i++)
        code = code << 8 | static_cast<uint8_t>(text[i]);
    return code;
}
