#pragma once

class UIElement;

// Places the children of a horizontal or a vertical box within this size, and lays out those that are
// containers. True when one of them wants another pass.
bool lay_out_box(UIElement& box, float width, float height);
