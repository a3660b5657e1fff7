#pragma once

#include "framework/objects/publisher.h"
#include "ui/core/input/scroll_momentum.h"
#include "ui/widgets/lists/list_item.h"
#include "ui/widgets/lists/list_rows.h"

#include <optional>

class UIStringItem;
struct Layer;

// Rows on their way out of a list, for the hooks that shape the drag.
struct RowDrag {
    ListItems rows; // in the list's order
    PMessage message{dragged_rows};
    PPoint at; // of the press
    PPoint grip; // the same, from the pressed row's top left corner

    // What hangs on the pointer. It has the row's size at first; without pixels what can be seen of the row
    // is drawn into it.
    int width = 0;
    int height = 0;
    std::vector<uint32_t> pixels;
};

// A list or a tree of rows, usually the content of a UIScrollGroup:
//
//     auto list = std::make_unique<UIList>(list_flag::single_selection);
//     UIListItem* basses = list->AddStringItem("Basses");
//     list->AddItem(std::make_unique<UIStringItem>("Walking"), basses);
//     list->on_event = [](UIList& list, ListEvent event, int index) { ... };
//
// Indices count hidden rows too. Only the rows in view are placed, painted and hit, so it may be very long:
// ask RowFrame for the place of any other. Every callback may change the rows or delete the list.
class UIList : public UIElement, public Publisher {
public:
    explicit UIList(ListFlags flags = list_flag::none);
    ~UIList() override;

    ListFlags list_flags;

    // In pixels. After a change call LayOutItems.
    float content_offset = 0; // the room for the expander, in front of a row's content
    float indentation = 0; // for each level
    float left_margin = 0;
    float row_gap = 0;
    float fixed_row_width = -1; // of text rows; negative: the list's
    void UseCompactMetrics();

    // Rows

    // Puts it behind all that the parent has already, or at the end. It is placed before the next painting.
    UIListItem* AddItem(std::unique_ptr<UIListItem> item, UIListItem* parent = nullptr);
    UIListItem* AddElementItem(std::unique_ptr<UIElement> content, UIListItem* parent = nullptr);
    UIStringItem* AddStringItem(std::string_view text, std::shared_ptr<PFont> font = nullptr);

    // Deletes it. Children that stay keep their level, and have no parent.
    void RemoveItem(UIListItem* item, Descendants descendants = Descendants::go_too);

    // Deletes all, but hands back the text rows that have `keep_on_clear`.
    std::vector<std::unique_ptr<UIListItem>> Clear();

    // Puts the rows, each with its subtree, in front of the row `target`; -1 is the end. They keep their
    // level and their parent.
    void MoveItems(const ListItems& items, int target);

    int CountItems() const { return rows_.Count(); }
    UIListItem* ItemAt(int index) const { return rows_.At(index); } // null outside the list
    int IndexOf(const UIListItem* item) const { return rows_.IndexOf(item); } // -1 for a stranger

    // Filtering and expanding

    // Hides the rows whose `search_text` lacks it, unless one below them has it. After a change call
    // UpdateVisibility and LayOutItems.
    PString filter_text;
    void UpdateVisibility();
    bool UpdateItemVisibility(UIListItem& item); // whether it is shown

    void SetExpanded(UIListItem& item, bool is_expanded);

    // Collapses all its children when one of them shows children of its own; else expands them all.
    void ToggleChildrenExpanded(UIListItem& item);

    // Layout

    // While this is off, only a forced layout places the rows.
    bool auto_layout = true;
    enum class Force { no, yes };
    void LayOutItems(Force force = Force::no);

    void ScrollToItem(const UIListItem& item); // to the top

    // These count shown rows only, in view or not. Without one the index is -1, and the rectangle invalid.
    PRect RowFrame(const UIListItem& item) const;
    PRect GetItemsBounds() const;
    int ItemIndexAtY(float y) const; // a gap belongs to the row above it
    int ItemIndexAtPoint(PPoint at) const;
    int ItemIndexAtPoint(
        const UIListItem* parent, PPoint at) const; // its child there, or its nearest text row

    // Selection

    // What a click does, by the row's `selection_mode`. The event waits for NotifySelectionEvent.
    struct Click {
        bool ctrl = false;
        bool previews = true;
        bool keeps_others = false; // when the row is selected already
    };
    void SelectItem(UIListItem& item, Click click);
    void ExtendSelectionTo(UIListItem& item); // from the nearest selected row
    void NotifySelectionEvent();

    // These tell nobody. Both ends belong to a range, and hidden rows too.
    void SelectRange(int one_end, int other_end);
    void DeselectRange(int one_end, int other_end);
    void DeselectAll();

    void DeselectAllExcept(int index); // tells of each row
    ListItems GetSelectedItems() const; // in the list's order

    // Callbacks. Subscribers hear of the same events: see list_news.

    std::function<void(UIList&, ListEvent, int index)> on_event;

    // A click that selects a row starts a preview of it, such as a sound, and gives a token other than 0 for
    // it. That is released when the selection changes, or the list is hidden, moved away or deleted.
    std::function<int(UIList&, UIListItem&)> on_start_preview;
    std::function<void(UIList&, int token)> on_release_preview;

    // Both come before the painting that shows what they tell, and never wait.
    std::function<void(UIList&, int index)> on_row_shown; // once for each row
    std::function<void(float)> on_horizontal_offset; // by how much the rows are moved: 0 or less

    // Dragging rows out. The first two fill the drag in place of the list and the other two.
    std::function<void(UIList&, RowDrag&)> on_fill_drag;
    std::function<bool(UIList&, RowDrag&)> on_ask_drag; // false: nothing is dragged
    std::function<void(UIList&, UIListItem&, PMessage&)> on_drag_message; // for each dragged row
    std::function<void(UIList&, UIListItem&, RowDrag&)> on_drag_image; // for the pressed one

    // Dropping. `on_any_drop`, else the element's `on_drop`, takes all in place of the list and the other
    // three.
    std::function<void(UIList&, PMessage&, UIListItem* row_below)> on_any_drop;
    std::function<bool(UIList&, UIListItem&, int new_index)> may_move; // its own rows
    std::function<void(const ListItems&, int target)> on_moved;
    std::function<void(UIList&, PPoint, const ListItems&, PMessage&)> on_foreign_drop;

    // Where the drag that is over the list would land, also during the callbacks of its drop.
    struct InsertionMark {
        int index = -1; // of a row; -1 is no mark
        bool is_after = false;

        bool operator==(const InsertionMark&) const = default;
    };
    InsertionMark GetInsertionMark() const { return mark_; }
    int DropTargetIndex() const { return drop_target_; }

    // A drag that rests on an `expandable` row for this long opens or closes it.
    bool expands_on_hover = false;
    int64_t hover_expand_delay_us = 1'000'000;

    ElementSpan VisibleChildren() override;
    void Draw(PBufferWindow& buffer) override;
    void DrawOverlay(PBufferWindow& buffer) override;
    void ComputeNaturalSize() override;
    bool LayoutChildren(float width, float height) override;
    void RefreshMetrics() override;
    void SetScrollOffset(float x, float y, Clamp clamp) override;
    void MouseDown(const MouseEvent& event) override;
    void MouseOver(PPoint at, Hover hover, PMessage* drag) override;
    void MouseWheel(const WheelEvent& wheel) override;
    void TrackMouseMove(PPoint at, PMessage* drag) override;
    void Drop(PPoint at, PMessage* message) override;
    void OnAttachedToWindow() override;
    void OnDetachedFromWindow() override;
    void Notify(Notice notice) override;

private:
    friend class UIListItem;
    using WeakRow = WeakElement<UIListItem>;

    struct Preview {
        int token = 0;
        WeakRow row;
        PPoint row_corner; // these two as they were when it began
        PPoint scroll_offset;
    };
    struct Columns {
        float width;
        float indentation;
        float content_offset;

        bool operator==(const Columns&) const = default;
    };
    struct RecordedEvent {
        ListEvent event;
        WeakRow row;
    };

    bool Has(ListFlags any) const { return (list_flags & any) != 0; }

    // After a callback. The list's memory is the caller's concern: see ElementInUse.
    bool IsGone() const { return LifeToken().expired(); }
    bool StillHolds(const WeakRow& row) const { return row && row->list_ == this && !IsGone(); }
    ListItems ThoseStillHeld(const std::vector<WeakRow>& rows) const;

    // list.cpp
    void Discard(const ListItems& gone);
    std::vector<const UIElement*> ChildrenShowing(const ListItems& items) const;
    std::vector<std::unique_ptr<UIElement>> TakeChildren(std::span<const UIElement* const> in_order);
    void HideAsRowsSay();
    void Report(ListEvent event, int index);
    void Publish(uint32_t news, int index);
    void Announce(ListEvent event, uint32_t news, const WeakRow& row);

    // list_layout.cpp
    int Gap() const { return static_cast<int>(row_gap); }
    PPoint ScrollOffset() const;
    PRect FrameOfLine(int line) const;
    int LineAtY(float y) const;
    static void MeasureRow(UIListItem& item);
    void LayOutSoon();
    void LayOutElementRows();
    void UpdateScrollArea();
    void PlaceRows();
    void PlaceRow(UIListItem& item, int line);
    bool HasLayoutToReport() const;
    void ReportLayout();

    // list_selection.cpp
    void DeselectFor(const UIListItem& item, Click click);
    template <typename Predicate> std::vector<WeakRow> SelectedRowsThat(Predicate qualifies) const;
    void SetRangeSelected(int one_end, int other_end, bool is_selected);
    void StartPreview(UIListItem& item);
    void ReleasePreview();
    void ReleasePreviewIfAstray();
    const Layer* OwnLayer() const;

    // list_input.cpp
    void PressRow(UIListItem& item, const MouseEvent& press);
    void ClickRow(UIListItem& item, const MouseEvent& press);
    void ContextClickRow(UIListItem& item, const MouseEvent& press);
    void TrackRubberBand(const MouseEvent& press);
    MomentumStep StepOfMomentum();
    bool ScrollStep();

    // list_drag.cpp
    bool DragRows(UIListItem& pressed, PPoint at);
    bool FillDrag(RowDrag& drag, UIListItem& pressed);
    bool TakesDropOf(const PMessage& message) const;
    int IndexNear(PPoint at) const;
    void SetHoverRow(UIListItem* row);
    int FindDropTarget(int index) const;
    InsertionMark FindInsertionMark(PPoint at, const PMessage& drag) const;
    void SetInsertionMark(InsertionMark mark);
    PRect InsertionMarkRect() const;
    void DrawInsertionMark(const PBufferWindow& buffer) const;
    void DropBetweenRows(PPoint at, PMessage& message);

    ListRows rows_;
    std::vector<std::unique_ptr<UIListItem>> element_rows_; // text rows are children
    int64_t arrivals_ = 0; // counts the rows that were ever added

    std::vector<WeakRow> rows_in_view_;
    std::vector<UIElement*> children_in_view_;
    std::optional<Columns> laid_out_for_; // of the element rows; none: they must be laid out
    bool is_layout_queued_ = false;
    float reported_offset_ = 0;

    std::optional<RecordedEvent> recorded_event_;
    Preview preview_;
    PRect rubber_band_;
    scroll_momentum momentum_;

    InsertionMark mark_;
    InsertionMark last_mark_;
    int drop_target_ = -1;
    WeakRow hover_row_;
    TimerId hover_timer_{};
};
