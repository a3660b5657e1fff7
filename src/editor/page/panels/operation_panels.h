#pragma once

#include "ui/core/elements/element.h"

class MarkovControls;
class PageCalls;
class UISelectorGroup;

// The five tabs of the main page, with the panel of the chosen one beside them. It takes the width that it is
// given, and is as high as that panel then needs, or as the tabs: see FlowRow.
//
// The tabs are named "Rhythm", "Timing", "Accents", "Chords" and "Shape".
class OperationPanels : public UIElement {
public:
    // All controls show the state through `calls`, which outlives them.
    explicit OperationPanels(PageCalls& calls);
    ~OperationPanels() override;

private:
    using Element = std::unique_ptr<UIElement>;

    Element MakeOperationTab(int index, const char* name, const char* help);

    // Each in a file of its own
    Element BuildRhythmPanel();
    Element BuildTimingPanel();
    Element BuildAccentPanel();
    Element BuildVoicingPanel();
    Element BuildPitchPanel();

    // The contents of their pop-ups: option_popups.cpp
    Element BuildRhythmRandomnessOptions();
    Element BuildSubdivisionOptions();
    Element BuildChordNoteOptions();
    Element BuildPitchOffsetOptions();

    PageCalls& calls_;
    const std::unique_ptr<MarkovControls> markov_;
    UISelectorGroup* panels_ = nullptr;
};
