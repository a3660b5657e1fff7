#pragma once

#include "framework/string.h"

#include <vector>

// Whether somebody who names a font means files, not a family.
bool names_font_files(std::string_view name);

// The files that a path means, whose last part may be a pattern, in the order of their names. Without a
// folder they are searched among the user's fonts, then among the system's, subfolders included.
std::vector<PString> find_font_files(const PString& path);
