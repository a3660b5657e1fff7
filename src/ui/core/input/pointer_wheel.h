#pragma once

#include "ui/core/window/window.h"

struct WindowParts;

// Turns of the wheel, on their way from the user-interface thread through the input worker to the elements.
// What takes the first notch of a turn gets all others too, wherever it has gone meanwhile: so scrolling
// never ends up on a value that slides under the pointer.
class PointerWheel {
public:
    explicit PointerWheel(WindowParts& parts) : parts_(parts) { }

    // From any thread.
    void Note(const WheelEvent& notch);

    // With the lock

    WheelTurn Turn() const; // as UIWindowBase::GetWheelTurn() gives it

    void PassTo(UIElement* parent) { taker_.element = parent; } // see ElementHost

    void Forget(const UIElement& element);

private:
    // At most one of these is set. With none of them the turn does nothing.
    struct Taker {
        UIElement* element = nullptr;
        LayerId scrolled_popup = LayerId::none;
        bool is_edit_box = false;
    };

    void Deliver(WheelEvent notch, int64_t noted_us);
    Taker FindTaker(PPoint at);
    bool IsCovered() const;
    void Give(const WheelEvent& notch);

    WindowParts& parts_;

    WheelTurn turn_ = WheelTurn::none; // the last one
    PPoint start_;
    int64_t last_notch_us_ = 0;
    Taker taker_;
    LayerId modal_ = LayerId::none; // the topmost one when the turn began
    bool is_in_handler_ = false;
};
