#pragma once

#include <string>

// Dark and light, at two text sizes and in the smallest window.
void paint_editor_pages(const std::string& folder);
