#pragma once

// The gaps that measuring and drawing a button agree on, in pixels.
namespace button_gap {

constexpr float before_field_label = 8;
constexpr float after_caption = 10;
constexpr float beside_icon = 6; // up to the label
constexpr float before_menu_icon = 4;
constexpr float between_stacked_texts = 2;

} // namespace button_gap
