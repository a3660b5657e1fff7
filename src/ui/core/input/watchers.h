#pragma once

#include "ui/core/elements/element.h"

#include <algorithm>

// Elements that are told of something wherever in the window it happens.
class Watchers {
public:
    void Add(UIElement& element)
    {
        if (!Has(&element))
            elements_.push_back(&element);
    }

    void Remove(const UIElement& element) { std::erase(elements_, &element); }

    // Each that is enabled. They may come and go meanwhile.
    void Tell(const std::function<void(UIElement&)>& call) const
    {
        for (UIElement* element : std::vector(elements_)) {
            if (!Has(element) || !element->IsEnabled())
                continue;
            const ElementInUse in_use(*element);
            call(*element);
        }
    }

private:
    bool Has(const UIElement* element) const
    {
        return std::ranges::find(elements_, element) != elements_.end();
    }

    std::vector<UIElement*> elements_;
};
