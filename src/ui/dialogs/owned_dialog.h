#pragma once

#include "ui/core/layers/layer.h"

#include <memory>

// The pop-up of an element: a dialog without buttons that points at a part of its owner. The owner closes it
// in OnDetachedFromWindow, so that the pop-up's handlers may rely on the owner.
class OwnedDialog {
public:
    explicit OwnedDialog(UIElement& owner) : owner_(owner) { }

    // In place of the one that is open. The owner is repainted when it opens and when it closes.
    void Open(std::unique_ptr<UIElement> content, const PRect& target, TailSide tail = TailSide::top);
    void Close();
    bool IsOpen() const;

private:
    UIElement& owner_;
    LayerId layer_ = LayerId::none;
};
