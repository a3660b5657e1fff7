#pragma once

#include "editor/page/rows/panel_cells.h"
#include "framework/objects/option_spec.h"
#include "transforms/markov/markov_settings.h"
#include "ui/core/elements/element_references.h"

class PageCalls;

// The controls for the settings of the Markov generator. They are made from descriptions and work on a copy
// of the settings, which they don't follow: when a state has other settings, they are made anew and their
// pop-up closes.
class MarkovControls {
public:
    // It belongs to `owner`, which holds the controls of the panel.
    MarkovControls(PageCalls& calls, UIElement& owner);

    // For the panel
    panel::Custom Fraction(const UIspec& spec, float MarkovSettings::*field);
    panel::Custom NoteRange();

    // The content of the pop-up
    std::unique_ptr<UIElement> BuildMarkovSettings();

private:
    // Keeps a control's place in its row.
    struct Slot {
        WeakElement<> holder;
        panel::MakeElement make;
    };

    template <typename Value>
    std::unique_ptr<UIElement> Build(const UIspec& spec, Value MarkovSettings::*field);
    template <typename... Values> void Store(Values MarkovSettings::*... fields);

    panel::Custom InSlot(panel::MakeElement make);
    void Show(const MarkovSettings& settings);

    PageCalls& calls_;
    MarkovSettings settings_;
    std::vector<Slot> slots_;
    WeakElement<> popup_content_;
};
