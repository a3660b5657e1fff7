#pragma once

#include "framework/string.h"

#include <initializer_list>

// Display formats of values. They may come from stored files, so they never reach printf unchecked.
// PString::FormatValue and ParseValue add codes of our own to them:
//   %.Af            two decimals, one from 100 on, none from 1000 on (also %.ALf, %.AMf, %.ANf)
//   %.0p to %.3p    a fraction shown as a percentage

// Fills in the conversions of numbers (diuxfFeEgG) like printf. Each takes the next value, the last value
// serves all that follow, and prints it in its own type, clamped to that. "%%" gives "%".
// Everything else stays as text.
PString format_numbers(std::string_view format, std::initializer_list<double> values);

// The number that a typed text begins with, with a decimal point in every locale. 0 when there is none.
float parse_number(const char* typed);
