#pragma once

#include "plugin/host_transport.h"
#include "ui/desktop/platform_window.h"

class Transport;

// The bar over the plug-in's window: play and stop, position, tempo, time signature and loop. A number
// changes with the wheel, when it is dragged up or down, and by a click on its upper or lower half; in small
// steps with the shift key.
class TransportBar : public WindowClient {
public:
    static constexpr int height = 52;
    static constexpr int least_width = 500;

    explicit TransportBar(Transport& transport) : transport_(transport) { }

    // On the right: something that the user should know.
    void SetNotice(const PString& text);

    PRect OnFrame(PBufferWindow& pixels) override;
    void OnPointer(const PointerEvent& event) override;
    void OnWheel(const WheelEvent& event) override;
    bool OnKey(const KeyEvent& event) override;
    void OnResize(int, int) override { is_painted_ = false; }

private:
    void Press(const PointerEvent& event);
    void FollowDrag(float y);
    void Paint(const PBufferWindow& pixels) const;
    void PaintNotice(const PBufferWindow& pixels) const;

    Transport& transport_;
    PString notice_;
    PPoint pointer_{-1, -1};

    // While a number is held
    int dragged_number_ = -1;
    float drag_y_ = 0; // where it last changed
    bool is_fine_ = false;
    bool has_changed_ = false;

    bool is_painted_ = false;
    HostTransport shown_;
};
