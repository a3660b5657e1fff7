#pragma once

#include "editor/page/rows/flow_row.h"
#include "editor/page/rows/panel_cells.h"
#include "ui/dialogs/dialog.h"

class PageCalls;

// Makes the controls that a table describes. Each shows its option from now on, until it is deleted, and
// changes it through `calls`:
//
//     using namespace panel;
//     build_rows(calls, {
//         captioned("Show note names:", no_or_yes("note names", &ContextOptions::show_note_names)),
//         alone(Line{}),
//         only_when(for_chords, alone(Label{"This phrase has chords"})),
//     });

// A column with a FlowRow for each row.
std::unique_ptr<UIElement> build_rows(PageCalls& calls, const panel::Table& table);

// Appends one cell to the present group of a row that isn't made from a table, and gives its element.
UIElement& add_cell(PageCalls& calls, FlowRow& row, const panel::Cell& cell);

// Shows the content in a dialog that points at the opener; TailSide::top puts it below that. It lies inside
// the window: its rows break where it would be too wide, and it scrolls where it would be too high.
LayerId show_popup(UIElement& opener, std::unique_ptr<UIElement> content, std::string_view title,
    TailSide tail = TailSide::top);
