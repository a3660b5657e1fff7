#pragma once

// What the pointer looks like.
enum class CursorKind { arrow, resize_horizontal, resize_vertical, move, pencil, wait, hand, eraser };
