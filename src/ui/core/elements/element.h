#pragma once

#include "framework/geometry.h"
#include "framework/objects/message.h"
#include "framework/objects/object.h"
#include "ui/core/elements/element_flags.h"
#include "ui/core/elements/element_host.h"
#include "ui/core/elements/element_layout.h"
#include "ui/core/elements/element_references.h"
#include "ui/core/elements/element_scroll.h"
#include "ui/core/elements/size_rules.h"
#include "ui/desktop/input/input_events.h"
#include "ui/paint/text/styled_text.h"

#include <functional>
#include <memory>
#include <vector>

struct PBufferWindow;

// A press or a release as elements get it.
struct MouseEvent {
    PPoint at;
    int button = pointer_left; // or pointer_right, which stands for the middle one too
    int clicks = 1; // 2 for the second of a double click, 0 for a release
    int modifiers = 0;
};

enum class Hover { moved = 1, entered, left };

// What an element is told when it happened to a subtree that it lies in.
enum class Notice : uint32_t {
    shown = fourcc("Show"), // an ancestor was shown
    hidden = fourcc("Hide"),
    removed = fourcc("Remo"), // the subtree was taken from its parent
    layer_dragged = fourcc("Drag"), // the user began to move or resize its layer
};

enum class Redraw { no, yes };
enum class Relayout { no, yes };
enum class Clamp { no, yes };

// The base of everything that a window shows: widgets, views, and the plain boxes that only lay out their
// children. All positions are pixels of the window.
//
// The window holds its lock whenever it runs code of an element, so elements never lock. A tree that is in no
// window belongs to whoever is building it.
class UIElement : public Object, public MessageTarget, public TextEmbeddable {
public:
    static constexpr int at_end = -1;

    explicit UIElement(ElementFlags flags = 0, float mode = size_proportional);
    explicit UIElement(LayoutKind kind, std::string_view name = {});
    UIElement(const PRect& first_frame, std::string_view name, ElementFlags flags,
        const SizeLimits& size_limits = {}, float mode = size_proportional);

    // Clean-up that concerns the window belongs in OnDetachedFromWindow: freeing may come later.
    ~UIElement() override;

    // The tree. An element owns its children; later ones are painted over earlier ones.

    UIElement* Parent() const { return parent_; }
    UIElement& Root();
    ElementSpan Children() const { return children_; }
    int CountChildren() const { return static_cast<int>(children_.size()); }
    UIElement* ChildAt(int index) const; // null outside the list
    int IndexOfChild(const UIElement* child) const; // -1 for a stranger
    bool IsDescendant(const UIElement* element) const; // of this one, at any depth

    // The child is hidden as often as this element is, joins its window and asks for a layout. An index
    // outside the list appends. Gives this element, or null for no child.
    UIElement* AddChild(std::unique_ptr<UIElement> child, int index = at_end);

    // Null ones are skipped.
    template <typename... Elements> UIElement* AddChildren(std::unique_ptr<Elements>... children)
    {
        (AddChild(std::move(children)), ...);
        return this;
    }

    // Makes a child, appends it and gives it.
    template <typename Element = UIElement, typename... Arguments> Element* Add(Arguments&&... arguments)
    {
        auto child = std::make_unique<Element>(std::forward<Arguments>(arguments)...);
        Element* made = child.get();
        AddChild(std::move(child));
        return made;
    }

    // Hands the child back, out of the window. Null for a stranger.
    std::unique_ptr<UIElement> RemoveChild(UIElement* child);

    // Takes out all that the test picks, in one pass. Get rid of them with delete_element.
    std::vector<std::unique_ptr<UIElement>> RemoveChildren(const std::function<bool(UIElement&)>& picks);

    // A handler may delete its own element in these ways: see ElementInUse. 0, or -1 for a stranger.
    int DeleteChild(UIElement* child, Relayout relayout = Relayout::yes);
    void DeleteChildren(Relayout relayout = Relayout::yes);

    // Those that painting, hit tests and MoveTo visit. A long list gives only its rows in view.
    virtual ElementSpan VisibleChildren() { return children_; }

    virtual void OnParentSet() { }
    virtual void Notify(Notice) { }
    void NotifySubtree(Notice notice); // this element first

    // The window

    UIWindowBase* Window() const { return host_ ? host_->AsWindow() : nullptr; }
    bool IsAttached() const { return attached_; }

    // For the window, with its roots; children follow their parents by themselves.
    void AttachTree(ElementHost* host);
    void DetachTree();

    // Window() is good during both. Overrides call the base, which calls the callback.
    virtual void OnAttachedToWindow();
    virtual void OnDetachedFromWindow();

    // Sends a copy through the window's looper: to the message's own target, else to the nearest
    // `message_target` up the tree, else to the looper's handlers. Without a window nothing is sent.
    void Post(const PMessage& message);
    MessageTarget* NearestMessageTarget() const;
    void HandleMessage(PMessage*) override { }

    // Name, flags and state

    const PString& Name() const { return name_; }
    void SetName(std::string_view name) { name_ = PString(name); }

    ElementFlags GetFlags() const { return flags_; }
    bool HasFlag(ElementFlags any) const { return (flags_ & any) != 0; }
    void SetFlags(ElementFlags all) { flags_ = all; }
    void AddFlags(ElementFlags some) { flags_ |= some; }
    void ClearFlags(ElementFlags some) { flags_ &= ~some; }

    // A disabled element gets no input and paints itself dimmed.
    bool IsEnabled() const { return enabled_; }
    virtual void SetEnabled(bool enabled);

    // Hiding is counted, in the whole subtree: each Hide needs its Show, and a Show too many outweighs the
    // next Hide. The descendants are notified, the element itself is not.
    virtual void Hide();
    virtual void Show();
    int HideCount() const { return hide_count_; }
    void SetHideCount(int count);
    bool IsVisible() const { return hide_count_ < 1; }
    bool IsHiddenItself() const; // more often than its parent

    // Painting

    // The buffer's clip rectangle is what may be painted. Drawing changes no tree and calls no owner.
    virtual void Draw(PBufferWindow&) { }
    virtual void DrawOverlay(PBufferWindow&) { }

    // With element_flag::clips_children: where this child is seen and can be hit. Invalid: in all the frame.
    virtual PRect ViewportOf(const UIElement&) const { return {}; }

    // Has the frame, or a rectangle, painted again with the window's next frame.
    void Invalidate() const { Invalidate(frame); }
    void Invalidate(const PRect& rect) const;

    // The pointer. `drag` describes what is being dragged over the window, and is null otherwise.

    virtual void MouseDown(const MouseEvent&) { }
    virtual void MouseUp(PPoint) { } // for the element that got the press
    virtual void MouseOver(PPoint, Hover, PMessage* /*drag*/) { }
    virtual void MouseWheel(const WheelEvent& wheel);
    virtual void Drop(PPoint at, PMessage* message);

    // For the window's watchers, wherever the pointer is.
    virtual void TrackMouseMove(PPoint, PMessage* /*drag*/) { }
    virtual void TrackMouseDown(const MouseEvent&) { }
    virtual void TrackMouseUp(const MouseEvent&) { }

    virtual bool HitTest(PPoint at) const { return frame.Contains(at); }
    virtual bool ContainsPoint(PPoint) const { return true; } // see element_flag::has_shape
    virtual bool HasInkAt(PPoint) const { return true; } // a picture isn't hit where it is clear

    // Kinds are the codes of the dragged messages.
    void AcceptDrops(uint32_t kind);
    bool AcceptsDrop(uint32_t kind) const;

    // Pop-up help: a text, or an element in its place

    void SetText(std::string_view help);
    const PString& GetText() const { return help_text_; }

    // It is shown once, by the bubble that takes it: make a new one in PrepareHelp.
    void SetHelpElement(std::unique_ptr<UIElement> element);
    std::unique_ptr<UIElement> TakeHelpElement() { return std::move(help_element_); }

    // Just before help is shown for this point.
    virtual void PrepareHelp(PPoint at);

    // Place and size. Both round to whole pixels.

    PRect GetFrame() const { return frame; }
    virtual void MoveTo(float x, float y, Redraw redraw); // with the children
    void MoveTo(float x, float y) final { MoveTo(x, y, Redraw::no); }
    virtual void ResizeTo(float width, float height, Redraw redraw); // a negative one stays

    // Measuring

    // Sets the limits and the declared limits. Negative ones stay as they are.
    UIElement* SetSizeLimits(float min_width, float max_width, float min_height, float max_height,
        float mode = size_unchanged, float align = align_start);

    // Rules run in the order in which they were added. A rule that is there already gets the new operand.
    void AddSizeRule(float operand, SizeRule rule);
    void ClearSizeRules() { size_rules_.clear(); }
    void FixSizeToPreferred();
    void FixHeightToPreferred();

    // Keeps the limits inside the declared ones and the preferred size inside the limits, then runs the
    // rules.
    void ApplySizeRules();

    // A leaf sets its preferred size from its content here, and ends with ApplySizeRules.
    virtual void UpdatePreferredSize();

    // A container sets its limits and its preferred size from those of its children.
    virtual void ComputeNaturalSize();

    // Whichever of the two fits the element.
    void MeasureAgain();

    // Fonts or scale have changed: drop what was measured or drawn with the old ones.
    virtual void RefreshMetrics();

    // Measures the children and sums up those that take room. Without children: the element's own sizes.
    SizeRange GetChildrenSizeRange(Measure measure);
    SizeRange AccumulateSizeRange(UIElement& element, Measure measure); // the same for this one alone

    virtual AlignedCaption* GetAlignedCaption() { return nullptr; }

    // Layout

    void SetLayoutKind(LayoutKind kind) { layout_kind = kind; }
    bool IsContainer() const { return layout_kind != LayoutKind::manual; }
    bool TakesRoom() const; // in its parent's box: it is neither collapsed nor hidden without room
    int CountLaidOutChildren() const;

    // Forgets the preferred size and has the window lay out before it paints again.
    void RequestLayout(const LayoutRequest& request = {});

    // Lays out and resizes now, within the limits. Without a size: at the preferred one.
    void LayoutAtSize(float width = 0, float height = 0);

    // Places the children within this size. True: something changed, measure and lay out once more.
    virtual bool LayoutChildren(float width, float height);

    // True when `layout_switch` has just crossed its threshold.
    bool ApplyLayoutSwitch(float width, float height);

    // Scrolling. With element_flag::scrolls_with_parent these three work on the parent's record:

    void SetScrollArea(const PRect& content, Redraw redraw); // resets the scales
    virtual void SetScrollOffset(float x, float y, Clamp clamp); // repaints the bars, not the element
    PRect GetVisibleArea(); // of the content, after clamping the offsets

    // For element_flag::scroll_places_content, always on the element's own record:
    void SetScrollBounds(const PRect& content);
    PRect GetScrollPosition(); // of the content inside the frame, after clamping the offsets

    ui_scroll_info* ScrollInfo() const { return scroll_info_.get(); } // its own, or null
    ui_scroll_info& MakeScrollInfo(); // its own
    ui_scroll_info* SourceScrollInfo() const; // its own or its parent's, or null

    // What owners and subclasses set

    PRect frame{0, 0, 1, 1}; // writing it moves no child and repaints nothing
    PRect visible_clip; // when valid, nothing of the subtree is painted outside it

    SizeLimits limits; // as last measured
    SizeLimits declared_limits; // which measuring stays within
    float preferred_width = size_unknown;
    float preferred_height = size_unknown;
    float size_mode = size_proportional;
    float cross_align = align_start;

    LayoutKind layout_kind = LayoutKind::manual;
    Insets padding;
    float spacing; // between the children of a box; at first it follows the text size
    std::unique_ptr<ui_layout_switch> layout_switch;

    MessageTarget* message_target = nullptr; // must outlive the element

    // The window calls these three in place of MouseDown, MouseUp and MouseWheel. They need
    // element_flag::takes_presses.
    std::function<void(UIElement&, const MouseEvent&)> on_press;
    std::function<void(UIElement&, PPoint)> on_release;
    std::function<void(UIElement&, const WheelEvent&)> on_wheel;

    // These are called by Drop, PrepareHelp, OnAttachedToWindow, OnDetachedFromWindow and RefreshMetrics.
    std::function<void(UIElement&, PMessage*)> on_drop;
    std::function<void(UIElement&, PPoint)> on_help;
    std::function<void(UIElement&)> on_attached;
    std::function<void(UIElement&)> on_detached;
    std::function<void(UIElement&)> on_refreshed;

private:
    friend class ElementInUse;
    friend void delete_element(std::unique_ptr<UIElement> root);

    struct AddedRule {
        SizeRule rule;
        float operand;
    };

    PRect Frame() const final { return frame; }

    void AssertMayChangeTree() const;
    void ForEachChild(const std::function<void(UIElement&)>& call);
    void Disown(UIElement& child);
    std::vector<std::unique_ptr<UIElement>> TakeFromList(const std::function<bool(UIElement&)>& picks);
    UIElement* MarkDeleted();
    void AddToHideCounts(int delta);
    void ShowOrHide(int delta);
    void ClampOffsetsAfterResize();
    ui_scroll_info& MakeSourceScrollInfo();

    ElementHost* host_ = nullptr;
    UIElement* parent_ = nullptr;
    std::vector<std::unique_ptr<UIElement>> children_;
    ElementFlags flags_ = 0;
    int hide_count_ = 0;
    bool enabled_ = true;
    bool attached_ = false;
    bool deleted_ = false;
    int uses_ = 0; // ElementInUse scopes
    std::unique_ptr<UIElement> freed_after_use_; // the deleted tree that this element lies in
    std::vector<AddedRule> size_rules_;
    std::unique_ptr<ui_scroll_info> scroll_info_;
    std::vector<uint32_t> drop_kinds_;
    PString name_;
    PString help_text_;
    std::unique_ptr<UIElement> help_element_;
};

// The grip of a panel that can be resized, whose lower right corner is at this point.
void draw_resize_grip(const PBufferWindow& buffer, float x, float y);
