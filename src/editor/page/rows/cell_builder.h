#pragma once

#include "editor/page/rows/panel_cells.h"
#include "ui/controls/fields/value_selector.h"

class FlowRow;
class PageCalls;
class SliderTrack;

// Appends the element for a cell to a row, and joins it to the context: a visitor of panel::Cell.
class CellBuilder {
public:
    // Captions are at least `caption_width` wide.
    CellBuilder(PageCalls& calls, FlowRow& row, float caption_width = 0)
        : calls_(calls), row_(row), caption_width_(caption_width)
    {
    }

    UIElement& operator()(const panel::Label& cell);
    UIElement& operator()(const panel::Caption& cell);
    UIElement& operator()(const panel::Button& cell);
    UIElement& operator()(const panel::Opener& cell);
    UIElement& operator()(const panel::Chooser& cell);
    UIElement& operator()(const panel::Choices& cell);
    UIElement& operator()(const panel::Number& cell);
    UIElement& operator()(const panel::Note& cell);
    UIElement& operator()(const panel::Slider& cell);
    UIElement& operator()(const panel::CheckBox& cell);
    UIElement& operator()(const panel::Custom& cell);
    UIElement& operator()(const panel::Line& cell);
    UIElement& operator()(const panel::Blank& cell);

private:
    using Selector = UIValueSelector<short>;

    UIButton& MakePanelButton(const char* label);
    Selector& AddSelector(Option option, SelectorFlags flags, const char* format, const char* unit);
    SliderTrack& AddSlider(const panel::Slider& cell);

    template <typename Control> auto JoinToOption(Control& control, Option option);
    template <typename Control>
    void AddEntries(Control& control, const panel::Entries& entries, const panel::Relabel& relabel);

    PageCalls& calls_;
    FlowRow& row_;
    const float caption_width_;
};

// A button with round ends and no ground of its own, whose label is on one line with the texts beside it.
std::unique_ptr<UIButton> make_round_button(std::string_view label);

// Hides the element while the condition doesn't hold.
void show_only_when(PageCalls& calls, UIElement& element, panel::Condition condition);
