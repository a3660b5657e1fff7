#pragma once

#include <memory>

class PageCalls;
class UITimelineView;

// Chords, ruler and notes as the main page has them: they follow the state and take dropped files, the notes
// have their menu, and the gear of the display options stands beside the ruler.
std::unique_ptr<UITimelineView> build_phrase_view(PageCalls& calls);
