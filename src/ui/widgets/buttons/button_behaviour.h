#pragma once

#include <cstdint>

// A set of the switches below: what the pointer does to a UIButton, and what the button shows beside its
// label.
using ButtonBehaviour = uint32_t;

namespace button_behaviour {

// The kind of button. Without `toggles` and `latches` it is on only while it is held.
constexpr ButtonBehaviour toggles = 0x1; // each press switches it, and is reported
constexpr ButtonBehaviour three_states = 0x800000; // with `toggles`: 0, 1, 2 and back to 0
constexpr ButtonBehaviour latches =
    0x20; // a press turns it on for good; then only double clicks are reported
constexpr ButtonBehaviour ignores_mouse = 0x80;

// When it reports. Without the first two: at the press.
constexpr ButtonBehaviour reports_release = 0x4; // inside it, in place of the press
constexpr ButtonBehaviour reports_changes = 0x8; // press and release; by message also leaving and coming back
constexpr ButtonBehaviour reports_again = 0x10000; // with `latches`: every press
constexpr ButtonBehaviour reports_hold = 0x20000000; // a long or dragged press calls `on_hold`

// Exceptions to what changes its value
constexpr ButtonBehaviour lights_on_hover = 0x10;
constexpr ButtonBehaviour press_keeps_value = 0x40;
constexpr ButtonBehaviour right_press_keeps_value = 0x1000;
constexpr ButtonBehaviour control_press_keeps_value = 0x2000;
constexpr ButtonBehaviour springs_back = 0x10000000; // off at the release, and when the pointer leaves
constexpr ButtonBehaviour right_press_toggles = 0x40000000; // and only left releases are reported
constexpr ButtonBehaviour resets_text_color =
    0x100000; // of `off`, when another of its radio group is pressed

// Where the second text stands. Without these three it replaces the label while the button is on.
constexpr ButtonBehaviour second_text_stacked = 0x100; // below the label
constexpr ButtonBehaviour second_text_is_caption = 0x200; // in front of a field or a check box
constexpr ButtonBehaviour second_text_at_right = 0x8000000; // fainter, like a shortcut in a menu

// Its looks
constexpr ButtonBehaviour box_fills_width = 0x400; // a field reaches the right edge, whatever its label needs
constexpr ButtonBehaviour corner_texts = 0x800;
constexpr ButtonBehaviour rounded_look = 0x4000; // see SetRoundedLook
constexpr ButtonBehaviour right_arrow = 0x8000;
constexpr ButtonBehaviour hover_marker = 0x1000000; // a small triangle that hints at a menu
constexpr ButtonBehaviour marker_shows_value = 0x2000000; // it has the accent colour while the button is on
constexpr ButtonBehaviour raised = 0x4000000; // by 2 pixels

// Its place in a bar of segments: only the bar's ends are round. A UIButtonGroup sets these.
constexpr ButtonBehaviour first_segment = 0x20000;
constexpr ButtonBehaviour middle_segment = 0x40000;
constexpr ButtonBehaviour last_segment = 0x80000;

} // namespace button_behaviour
