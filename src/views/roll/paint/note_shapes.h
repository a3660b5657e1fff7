#pragma once

#include "framework/geometry.h"
#include "views/view_preferences.h"

struct NoteColors;
struct PBufferWindow;

// Paints a note into a rectangle of whole pixels.
void draw_note(const PBufferWindow& buffer, const PRect& rect, NoteShape shape, const NoteColors& colors);

// The part of the rectangle that is left for a label.
PRect label_room(const PRect& rect, NoteShape shape);
