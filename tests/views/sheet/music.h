#pragma once

// The sheet of the views shows real music. Its sections register themselves as those of the widgets do.

#include "context/quorvane_context.h"
#include "tests/ui/widgets/sheet/sheet.h"

// Two of the song's tracks: the one with the most varied single line, and the one with the most chords.
enum class SheetMusic { melody, chords };

// A context into which the first bars of that track were dropped. It lives as long as the page.
QuorvaneContext& add_sheet_phrase(UIElement& page, SheetMusic music, int bars = 4);
