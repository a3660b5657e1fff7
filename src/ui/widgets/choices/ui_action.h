#pragma once

#include <cstdint>

// Why a control calls its change handler.
enum class ui_action : uint8_t {
    changed = 0, // the user has changed the value
};
