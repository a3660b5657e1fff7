#pragma once

#include <array>

// The names of the pitch classes with the signs "♯" and "♭", whatever the user prefers.
extern const std::array<const char*, 12> note_names_sharp_unicode;
extern const std::array<const char*, 12> note_names_flat_unicode;
