#pragma once

#include "ui/core/elements/element.h"
#include "ui/widgets/lists/list_modes.h"

class UIList;
struct RowDrag;

// Mirrors a state of a row into some bits of its owner's word.
struct BoundBits {
    uint32_t* word = nullptr;
    uint32_t mask = 0;

    void Set(bool is_on) const
    {
        if (word)
            *word = is_on ? *word | mask : *word & ~mask;
    }
};

// A row of a UIList: its place in the tree, and whether it is selected, expanded and shown. Either it stands
// for a content element, which becomes the list's child in its place, or a subclass draws it: UIStringItem.
class UIListItem : public UIElement {
public:
    explicit UIListItem(std::unique_ptr<UIElement> content = nullptr);
    ~UIListItem() override;

    // The tree

    UIList* List() const { return list_; }
    UIElement* Content() const { return content_.Get(); }
    UIListItem* ParentItem() const { return parent_item_.Get(); }
    int Level() const { return level_; }
    int CountChildItems() const { return child_count_; }

    // No ancestor is collapsed, and the list's filter lets it pass.
    bool IsShown() const { return is_shown_; }
    bool IsFilteredOut(std::string_view filter) const; // capitals don't matter

    bool IsExpanded() const { return is_expanded_; }
    bool HasExpander() const { return child_count_ > 0 || expandable; }

    // For building a tree, which ends with UIList::UpdateVisibility. Later call UIList::SetExpanded.
    void SetExpandedFlag(bool is_expanded);

    // Selection. These tell nobody, and leave other rows alone.

    bool IsSelected() const { return is_selected_; }
    void Select() { SetSelected(true); }
    void Deselect() { SetSelected(false); }
    void SetSelectable(bool is_selectable) { is_selectable_ = is_selectable; }
    void SetUnselectable() { SetSelectable(false); }

    // Only kept for the owner: the row takes presses all the same.
    void SetEnabled(bool enabled) override;
    bool IsRowEnabled() const { return is_row_enabled_; }

    // What owners set

    PString search_text; // that the list's filter is looked for in
    SelectionMode selection_mode = SelectionMode::usual;
    RowDragMode drag_mode = RowDragMode::anywhere;
    bool lands_before_own_group = false; // dropped, it goes on to the next row with its `group_id`
    int group_id = 0;
    bool expandable = false; // it has an expander also without children
    bool boxed_expander = false; // a plus or a minus in place of the triangle
    bool keep_on_clear = false; // see UIList::Clear

    int32_t* bound_expanded_value = nullptr; // gets 1 or 0
    BoundBits bound_expanded_bits;
    BoundBits bound_selected_bits;

    // Somebody else's element, which a text row keeps at this distance from where its text begins.
    WeakElement<> attached_element;
    PPoint attached_offset;

    // The list never looks at these.
    void* user_data = nullptr;
    std::shared_ptr<void> owned_data;
    void SetTag(uint32_t tag) { tag_ = tag; }
    uint32_t GetTag() const { return tag_; }

    // For subclasses

    // The expander and the row's part of the insertion mark. `row` reaches from one edge of the list to the
    // other.
    virtual void DrawDecorations(PBufferWindow& buffer, const PRect& row);
    virtual void DrawDropHighlight(PBufferWindow& buffer);

    // True when it has given the drag a picture. Else the row is drawn into one.
    virtual bool MakeDragImage(RowDrag&) { return false; }

    PRect ExpanderRect(const PRect& row) const;

    void MouseDown(const MouseEvent& event) override;
    void MouseWheel(const WheelEvent& wheel) override;
    void ResizeTo(float width, float height, Redraw redraw) override;

protected:
    bool IsAlternateRow() const { return is_alternate_; }
    float TextIndentation() const; // from the row's left edge
    void RepaintRow() const;

private:
    friend class ListRows;
    friend class UIList;

    void SetSelected(bool is_selected);
    UIElement* RowElement(); // the content, or the item itself; null once the content is gone

    UIList* list_ = nullptr;
    WeakElement<UIListItem> parent_item_;
    int index_ = -1; // as last counted
    int64_t arrival_ = 0; // how many rows its list got before it
    int level_ = 0;
    int child_count_ = 0;
    bool is_shown_ = true;
    bool is_expanded_ = true;
    bool is_selected_ = false;
    bool is_selectable_ = true;
    bool is_row_enabled_ = true;
    bool is_alternate_ = false;
    bool is_in_view_ = false;
    bool was_reported_shown_ = false;
    const bool is_element_row_;

    int place_in_selection_ = 0;
    UIListItem* last_child_ = nullptr; // good while the list's rows have this revision:
    int64_t last_child_revision_ = -1;
    uint32_t tag_ = 0;

    WeakElement<> content_;
    std::unique_ptr<UIElement> unlisted_content_; // until a list takes it
};
