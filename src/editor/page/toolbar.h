#pragma once

#include <memory>

class PageCalls;
class UIElement;

// The row of icons above the notes: snap, grid and quantizing, locks, the rules of selecting, and the edits
// of all or the selected notes.
std::unique_ptr<UIElement> build_toolbar(PageCalls& calls);
