#pragma once

#include "tests/test_window.h"

#include <vector>

// The element first, then all below it.
std::vector<UIElement*> subtree_of(UIElement& element);

// The steps that all random walks over a test window share. Who derives from it draws the numbers, and
// chooses among the steps.
class RandomUser {
protected:
    explicit RandomUser(TestWindow& test) : test_(test) { }
    virtual ~RandomUser() = default;

    virtual int Below(int count) = 0;
    bool OneIn(int count) { return Below(count) == 0; }

    // What the pointer aims at: all of the main tree that is painted.
    virtual std::vector<UIElement*> Targets();

    // Near the last point, anywhere, or in some target; often at its end, where arrows and grips are.
    PPoint NextPoint();
    int Modifiers();

    void Move();
    void Press(); // and holds
    void Release();
    void ReleaseAll();
    void Click();
    void DoubleClick();
    void Wheel();
    void Key();
    void DragFile(const std::string& path, PPoint at); // and drops it, or leaves
    void LetTimePass();
    void CloseAndReopen();

    TestWindow& test_;

private:
    std::vector<int> held_;
    PPoint last_;
};

// For the walks of CI, or more: QUORVANE_SEEDS=200.
unsigned count_seeds(unsigned usual);
