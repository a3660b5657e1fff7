#pragma once

#include "ui/core/elements/element.h"

// A row that goes on in a further line where it doesn't fit. Its children form groups, and lines break
// between these:
//
//     FlowRow* row = column.Add<FlowRow>();
//     row->Add<UIButton>("Play");
//     row->BeginGroup();
//     row->Add<UIString>("Speed:");
//     row->Add<UIButton>("Double");
//
// Children have their preferred size and stand in the middle of their line. Only in a group that is wider
// than a whole line are they narrowed, as far as they allow; where that isn't enough, the group breaks too.
//
// What is hidden keeps its room at the end of a line, but never begins one: have it laid out when you show
// it.
//
// Its height depends on its width: after a layout that changed it, LayoutChildren asks for another pass.
class FlowRow : public UIElement {
public:
    // What lies between a group and the one before it in the same line.
    enum class Gap {
        narrow, // as between the children of a group: `spacing`
        wide, // a font size
        filling, // at least that; the rest of the line stands at the right edge
    };

    static constexpr float line_gap = 2;

    struct Cell; // a child on its way into a line: see flow_row.cpp
    using Cells = std::vector<Cell>;

    explicit FlowRow(std::string_view name = {});

    // The children that are appended from now on stay together. None may be removed or inserted afterwards.
    void BeginGroup(Gap gap = Gap::wide);

    // For a child whose width follows its value: lines break as if it were this wide, so that a new value
    // moves nothing into another line. The function is asked again when the fonts have changed.
    void KeepRoomFor(const UIElement& child, std::function<float()> widest_width);

    // The child gets all the width that the others leave in its line.
    void Stretch(const UIElement& child) { stretched_ = &child; }

    void ComputeNaturalSize() override;
    bool LayoutChildren(float width, float height) override;
    void RefreshMetrics() override;

private:
    struct GroupStart {
        int child;
        Gap gap;
    };
    struct KeptRoom {
        const UIElement* child;
        std::function<float()> measure;
        float width = size_unknown;
    };

    float RoomFor(const UIElement& child);
    std::vector<Cells> GatherGroups();
    std::vector<Cells> BreakIntoLines(float width);
    float HeightOf(const std::vector<Cells>& lines) const;

    std::vector<GroupStart> group_starts_;
    std::vector<KeptRoom> kept_rooms_;
    const UIElement* stretched_ = nullptr;
    float line_width_ = unlimited_size; // of the last layout, inside the padding
};
