#pragma once

#include "framework/fourcc.h"

#include <cstdint>

// A set of the switches below.
using ListFlags = uint32_t;

namespace list_flag {

constexpr ListFlags none = 0;

// Selecting
constexpr ListFlags single_selection = 0x1; // neither Ctrl nor Shift adds to it
constexpr ListFlags background_deselects = 0x2; // a click beside the rows
constexpr ListFlags reports_deselection = 0x80; // also of rows in SelectionMode::usual
constexpr ListFlags right_click_selects = 0x200;
constexpr ListFlags right_double_click_is_context = 0x400; // and activates nothing
constexpr ListFlags rubber_band = 0x100000; // a drag that begins beside the rows selects them

// Dragging and dropping
constexpr ListFlags draggable_rows = 0x4;
constexpr ListFlags drags_whole_selection = 0x20; // not only the pressed row
constexpr ListFlags insertion_mark = 0x8; // rows are dropped between rows
constexpr ListFlags inserts_files = 0x40; // with insertion_mark: files too
constexpr ListFlags drops_into_parents = 0x800; // these two in place of the mark
constexpr ListFlags drops_into_odd_groups = 0x20000; // into rows whose `group_id` is odd
constexpr ListFlags scrolls_during_drag = 0x40000; // while the pointer is at the upper or lower edge

// Looks and size
constexpr ListFlags flat = 0x2000; // no room for expanders, no indentation, no gap between rows
constexpr ListFlags alternating_rows = 0x10000;
constexpr ListFlags width_of_first_row = 0x4000; // is what the list prefers
constexpr ListFlags height_of_first_row = 0x8000;

constexpr ListFlags reports_shown_rows = 0x1000; // to `on_row_shown`
constexpr ListFlags wheel_momentum = 0x80000; // its own; else the wheel goes to its scroll bar

} // namespace list_flag

// What a list tells its `on_event`, with the index of a row.
enum class ListEvent {
    activated = 1, // by a double click
    selected,
    deselected,
    context_click,
    clicked_again, // it was selected already
    expander_changed,
    background_click, // the index is 0
};

// What a list tells its subscribers, with the index of a row.
namespace list_news {

constexpr uint32_t activated = 0x1;
constexpr uint32_t selected = 0x2;
constexpr uint32_t deselected = 0x4; // -1 stands for several rows
constexpr uint32_t context_click = 0x8;
constexpr uint32_t clicked_again = 0x10;
constexpr uint32_t expander_changed = 0x20;
constexpr uint32_t children_collapsed = 0x40;
constexpr uint32_t background_click = 0x80;
constexpr uint32_t background_context_click = 0x100;

} // namespace list_news

// Which other rows lose their selection when a row is clicked.
enum class SelectionMode {
    only_reported = -2, // the click is told, but the row is never selected
    never = -1,
    usual, // all, unless Ctrl is held
    all,
    same_group,
    other_groups,
    siblings_without_ctrl,
    siblings,
    siblings_of_same_group,
    siblings_of_other_groups,
};

enum class RowDragMode { anywhere, never, among_siblings };

// The message of dragged rows: an "itemptr" for each, "old_index" of the pressed one, and "under_parent" when
// they stay among their siblings. The rows may be gone before they are dropped.
constexpr uint32_t dragged_rows = fourcc("UIli");
