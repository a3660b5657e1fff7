#pragma once

#include "framework/buffer.h"

#include <random>
#include <vector>

// Calls read(buffer) with every prefix of valid data, and with many random changes of single bytes.
template <typename Read> void read_damaged(const PBuffer& valid, Read read)
{
    std::vector<uint8_t> bytes(valid.Bytes().begin(), valid.Bytes().end());
    for (size_t size = 0; size <= bytes.size(); size++) {
        PBuffer prefix(bytes.data(), static_cast<int>(size));
        read(prefix);
    }
    std::mt19937 random(1);
    for (int i = 0; i < 2000; i++) {
        std::vector<uint8_t> changed = bytes;
        changed[random() % changed.size()] = static_cast<uint8_t>(random());
        PBuffer buffer(changed.data(), static_cast<int>(changed.size()));
        read(buffer);
    }
}
