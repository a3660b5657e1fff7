#pragma once

#include <memory>
#include <string_view>
#include <vector>

class UIElement;

// The rows of a list for a text like version_history(): headings, notes behind a bullet, and remarks below
// them. They wrap to their width.
std::vector<std::unique_ptr<UIElement>> make_history_rows(std::string_view history);
