#pragma once

// What a window borrows the keyboard for. Input methods are asked only for text: they would keep the letters
// of shortcuts, and those by which a menu finds its rows.
enum class KeyboardUse { none, keys, text };
