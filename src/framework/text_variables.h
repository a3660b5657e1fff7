#pragma once

#include "framework/string.h"

// Named texts that a text may call by `{name}`, shared by the whole process.
void set_text_variable(const PString& name, const PString& value);

// Puts the values in. Unknown names stay as they are written, and values are not expanded again.
PString expand_text_variables(std::string_view text);
