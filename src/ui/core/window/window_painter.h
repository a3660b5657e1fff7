#pragma once

#include "ui/paint/pixel_buffer.h"

#include <atomic>
#include <functional>
#include <vector>

class UIElement;
struct StackedLayer;
struct WindowParts;

// A window's pixels: collects what is damaged, paints that, and hands it to the desktop.
class WindowPainter {
public:
    explicit WindowPainter(WindowParts& parts) : parts_(parts) { }

    // What is damaged decides what is painted again: the main tree, one layer's own pixels, or all.
    void InvalidateMainTree(const PRect& rect);
    void InvalidateElement(const UIElement& element, const PRect& rect);
    void Invalidate(const PRect& rect);

    void DisableUpdates() { update_counter_--; }
    void EnableUpdates() { update_counter_++; }

    // There is layout or painting to do.
    void AskForFrame();

    // From any thread: the desktop needs all pixels again.
    void NoteExposed() { is_exposed_ = true; }

    // Runs `deliveries`, then lays out, paints and presents.
    void Refresh(const std::function<void()>& deliveries = {});

private:
    enum class Phase { idle, before_painting, painting };

    void FitPixelsToWindow();
    void PaintDamage();
    void PaintLayer(StackedLayer& layer, const PRect& region);
    void PresentPopups();

    WindowParts& parts_;
    std::vector<uint32_t> pixels_;
    PBufferWindow buffer_;
    PRect dirty_rect_;
    int update_counter_ = 0; // damage is forgotten while it is negative
    Phase phase_ = Phase::idle;
    bool wants_another_frame_ = false;
    std::atomic<bool> is_exposed_ = false;
};
