#pragma once

// While this lives, get_modifier_keys() can ask X. It does so on a connection of its own, since press
// handlers ask from their own threads and must not wait for the user-interface thread.
class ModifierQuery {
public:
    ModifierQuery();
    ~ModifierQuery();
    ModifierQuery(const ModifierQuery&) = delete;
};
