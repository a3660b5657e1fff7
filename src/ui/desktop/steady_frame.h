#pragma once

#include "ui/desktop/input/input_events.h"

struct _XDisplay;

// Some hosts hear of the windows directly inside their own, and take each new size of one for its wish. When
// ours followed such a host it would become his least size, and the user could never make him smaller again.
// So there a frame lies between both that never changes its size; the host cuts it off at his edges.
// On the user-interface thread.
class SteadyFrame {
public:
    explicit SteadyFrame(_XDisplay* display) : display_(display) { }
    SteadyFrame(const SteadyFrame&) = delete;

    // Makes one if the host needs it. Gives the window into which ours belongs.
    NativeHandle MoveInto(NativeHandle host);
    void Close();
    bool IsThere() const { return window_ != 0; }

private:
    _XDisplay* display_;
    NativeHandle window_ = 0;
};
