#pragma once

#include "framework/string.h"

// The version is written in CMakeLists.txt alone.
PString built_version(); // three numbers with points
extern const int32_t built_version_code; // a byte for each

PString name_and_version(); // as in the window's title
PString version_text(); // with the kind of plug-in and the day of the build

// A digit, and at most 32 letters, digits, points and hyphens in all.
bool is_version(std::string_view text);

// Number by number, a missing one as 0. What follows the numbers marks a pre-release, which comes before its
// release.
bool is_newer_version(std::string_view one, std::string_view than);

// What is new, the newest first, in lines that end with carriage returns. One that begins with "=" is the
// heading of a release; a tab divides a line into a note and a remark on it.
PString version_history();
