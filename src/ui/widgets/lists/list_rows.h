#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

class UIListItem;

using ListItems = std::vector<UIListItem*>;

enum class Descendants { stay, go_too };

// The rows of a list without its window: their order, the tree, which are selected, which are shown and how
// far down. It owns none of them. Indices and tops are counted anew only from the first change on, and only
// when somebody asks; nothing recurses along the tree.
class ListRows {
public:
    // A row that is shown.
    struct Line {
        UIListItem* item;
        int index;
        int height;
        int64_t heights_above; // without the gaps
    };

    // Order and tree

    const ListItems& All() const { return items_; }
    int Count() const { return static_cast<int>(items_.size()); }
    UIListItem* At(int index) const { return index >= 0 && index < Count() ? items_[index] : nullptr; }
    int IndexOf(const UIListItem* item) const; // -1 for a stranger

    // Behind all that its parent has already, or at the end.
    void Insert(UIListItem& item, UIListItem* parent);

    // These give the rows that went.
    ListItems Remove(UIListItem& item, Descendants descendants);
    ListItems RemoveAll();

    // Puts the rows, each with the deeper ones behind it, in front of the row `target`; -1 is the end. When
    // `may_move` changes the rows, nothing moves.
    using MoveFilter = std::function<bool(UIListItem&, int new_index)>;
    void Move(const ListItems& moved, int target, const MoveFilter& may_move);

    // Selection

    const ListItems& Selected() const { return selected_; } // in no order
    void SelectionChanged(UIListItem& item);

    // Which are shown: those without a collapsed ancestor that pass the filter, and their ancestors.

    void UpdateVisibility(std::string_view filter);
    void UpdateVisibility(UIListItem& item, std::string_view filter);
    void ShowNew(UIListItem& item, std::string_view filter); // the same, for a row that was just inserted

    // Those that were shown or hidden since the last call, up to the next removal.
    ListItems TakeChanged() { return std::exchange(changed_, {}); }

    // How far down

    void HeightChanged(const UIListItem& item);
    std::span<const Line> Lines() const;
    int LineOf(const UIListItem& item) const; // -1 when it isn't shown
    int64_t TopOfLine(int line, int gap) const; // the line behind the last has a top too
    int LineAt(int64_t y, int gap) const; // with the gap below it; -1 above all, their number below all

private:
    class MovePlan;

    int PlaceOfNextChild(UIListItem& parent) const;
    template <typename Predicate> std::vector<bool> FindBelow(Predicate is_wanted_ancestor) const;
    void SetShown(UIListItem& item, bool is_shown);
    void ChangedFrom(int index);
    void DropLinesFrom(int index);

    ListItems items_;
    ListItems selected_;
    ListItems changed_;
    int64_t revision_ = 0; // counts removals and moves

    mutable int indexed_ = 0; // so many rows at the start know their index
    mutable int lined_ = 0; // and so many have their line, if they are shown
    mutable std::vector<Line> lines_;
};
