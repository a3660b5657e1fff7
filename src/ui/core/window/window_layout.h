#pragma once

#include "ui/core/elements/element_host.h"
#include "ui/core/window/window.h"

#include <atomic>

// A window's main tree and its size: lays the tree out when it asks for that or the window changes, and asks
// the desktop for the size that it wants.
class WindowLayout {
public:
    WindowLayout(WindowParts& parts, WindowSize size);
    ~WindowLayout();

    // From any thread.
    PRect Bounds() const;
    void NoteSize(WindowSize size) { size_ = size; }

    UIElement& Root() const { return *root_; }

    // Null stands for a root that paints black. Gives the old one.
    std::unique_ptr<UIElement> SetRoot(std::unique_ptr<UIElement> root, UIWindowBase::RootSize size);

    void Request(const LayoutRequest& request);
    bool IsPending() const { return request_.has_value(); }
    void Update();

    bool AskForSize(float width, float height);
    void FollowPointer();
    void SetLimits(const WindowLimits& limits);
    const WindowLimits& Limits() const { return limits_; }
    void SetMinimumSize(float width, float height);

private:
    void TakeNewSize(WindowSize size);
    void AskForWantedSize(const LayoutRequest& request);
    void FitRootToWindow();
    WindowLimits LimitsOfRoot() const;

    WindowParts& parts_;
    std::unique_ptr<UIElement> root_;
    std::optional<LayoutRequest> request_;

    std::atomic<WindowSize> size_; // as the desktop has told it
    WindowSize laid_out_size_;
    std::optional<WindowSize> asked_size_;
    WindowLimits limits_;
    float min_width_ = 0;
    float min_height_ = 0;
};
