#pragma once

#include <memory>

class PageCalls;
class UIElement;

// What the gear opens: how keyboard, notes and chords are shown, and how much of a dropped file is taken.
std::unique_ptr<UIElement> build_display_options(PageCalls& calls);
