#pragma once

#include "ui/core/input/layer_presses.h"
#include "ui/core/input/watchers.h"

#include <mutex>

struct WindowParts;

// Presses and releases, on their way from the user-interface thread through the input worker to the elements.
// An element that got a press gets exactly one release, after its press handler has returned.
class PointerButtons {
public:
    explicit PointerButtons(WindowParts& parts) : parts_(parts) { }

    // From any thread

    void NotePlace(PPoint at);
    void NotePress(const PointerEvent& event);
    void NoteRelease(const PointerEvent& event);
    void PostClick(PPoint at);
    PointerState LiveState() const;

    // To the input worker, for something else that the user does with the pointer. While a button is held in
    // a drag it is dropped: it would come behind that, as a surprise.
    void PostUnlessDragging(std::function<void()> job);

    // With the lock

    // For a press handler its own press counts: once that is released, it stays so.
    PointerState State() const;
    PPoint StartOfDrag() const; // of a press handler its press, else the pointer's place

    UIElement* Capture() const;
    void ReleaseAtEdge(PPoint at); // the pointer has left the window with a button down
    void NoteLostRelease(); // of the running press handler: the desktop has kept it for itself
    void ReleaseAll();
    void EndClicks() { clicked_ = {}; } // a key or the wheel came between: the next is a first one
    void Forget(const UIElement& element);

    Watchers press_watchers;
    Watchers release_watchers;

private:
    // From a press to its release.
    struct Stroke {
        PointerEvent press;
        std::optional<PPoint> released_at = {}; // under mutex_; known before the release is delivered
        bool was_handled = false; // under mutex_

        UIElement* target = nullptr; // that got the press, and no release yet
        bool is_in_handler = false;
        bool is_for_watchers = true;
        std::optional<PPoint> owed_release = {}; // it was delivered while the handler waited
    };
    using StrokePointer = std::shared_ptr<Stroke>;

    std::vector<StrokePointer> UnhandledPresses() const;
    static bool HadToWaitFor(const std::vector<StrokePointer>& presses);
    const Stroke* RunningStroke() const;
    void DeliverPress(const StrokePointer& stroke);
    void RoutePress(const StrokePointer& stroke);
    void DeliverRelease(const StrokePointer& stroke, PPoint at);
    MouseEvent EventForElements(const PointerEvent& press);
    int CountClicks(const PointerEvent& press);
    bool EndsEditAndItsLayer();
    void PressEditBox(const MouseEvent& event);
    void GiveRelease(Stroke& stroke, PPoint at);

    WindowParts& parts_;

    mutable std::mutex mutex_; // for these two
    PPoint at_ = {-1, -1};
    std::vector<StrokePointer> held_;

    std::vector<StrokePointer> captures_; // that have a target, the oldest first
    StrokePointer running_; // the innermost one in its handler
    PPoint last_press_;

    // Of quick clicks at one place
    PressRoute clicked_; // by the first
    int clicks_ = 0; // until now
};
