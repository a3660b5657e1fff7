#pragma once

// The formats of sliders: those of framework/value_format.h, and these codes. The first that is found
// decides.
//   %s          a MIDI note, 61 as "C#4"
//   %8s, %8S    eighths of a beat, 20 as "2 1/2 beats" or as "2 1/2"
//   %4B         quarters, 6 as "1.50"
//   %0F, %1F    a fraction as a percentage, without decimals or with one
//   %0R         what the fraction lacks to 1, as a percentage
//   %.0f        a whole number; halves are rounded up
//   %0dB        decibels with one decimal, "-∞" from -60 down
// Any text may be a format: none reaches printf unchecked.

#include "framework/string.h"

#include <optional>

PString format_slider_value(std::string_view format, float value);

// For a format with two conversions. Of the codes it knows %s, %8s, %8S, %4B and %0F.
PString format_slider_range(std::string_view format, float first, float second);

// The value that a typed text stands for under this format; nothing when it holds none. Beats are read whole,
// and "inf" is -100 decibels.
std::optional<float> parse_slider_value(const PString& typed, std::string_view format = {});

// 12 is "1 1/2 beats". What is shorter than a beat begins with a blank.
enum class BeatUnit { omitted, shown };
PString format_beat_eighths(int16_t eighths, BeatUnit unit);

// "Amount" and "%0F %%" give "Amount: %0F %%". A caption that ends with a blank gets no colon.
PString join_caption_and_format(std::string_view caption, std::string_view format);

// "Range: %0F %%" gives "Range: %0F-%0F %%".
PString make_range_format(std::string_view format);
