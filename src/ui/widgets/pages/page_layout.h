#pragma once

#include "framework/geometry.h"

class UIElement;

// For groups that show one page of several.

// Measures the page, and gives the group its limits and its preferred size.
void take_sizes_of_page(UIElement& group, UIElement& page);

// Makes the page fill the area, whatever its limits, and lays it out until it has settled.
void lay_out_page(UIElement& page, const PRect& area);
