#pragma once

#include <cstdint>

// While this lives, get_modifier_keys() can ask X. It does so on a connection of its own, since press
// handlers ask from their own threads and must not wait for the user-interface thread.
class ModifierQuery {
public:
    ModifierQuery();
    ~ModifierQuery();
    ModifierQuery(const ModifierQuery&) = delete;
};

// The same for an event that came with this state: since then the user may have let go of a key. Whether it
// was the left or the right one is known only while it is still held.
int modifier_keys_at(uint32_t x11_state);

// How long after a press, or after a repetition, X repeats a key that is still held. Users can set that.
uint32_t longest_key_pause_ms();
