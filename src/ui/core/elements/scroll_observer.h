#pragma once

// For a bar of a scroll record that has more to do than be painted again when the record's content or offsets
// have changed.
class ScrollObserver {
public:
    virtual void ScrollChanged() = 0;

protected:
    ~ScrollObserver() = default;
};
