#pragma once

#include "ui/core/elements/element.h"

// Shows one of its children, which fills it; the others are hidden and keep their state. Add the pages, then
// select one.
class UISelectorGroup : public UIElement {
public:
    UISelectorGroup();

    // An index outside the children changes nothing.
    void SelectChild(int index);

    // Null before the first choice, and when that child has gone.
    UIElement* CurrentChild() const;

    void Draw(PBufferWindow& buffer) override;
    bool LayoutChildren(float width, float height) override;
    void ComputeNaturalSize() override;

private:
    WeakElement<> current_;
};
