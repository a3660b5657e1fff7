#pragma once

#include "framework/threads/thread.h"
#include "ui/desktop/screen/pixel_copy.h"

#include <atomic>
#include <functional>
#include <stop_token>
#include <string>
#include <vector>

// A drag of files out of a window, on a thread of its own: the user-interface thread goes on painting, and
// may be the one that takes the drop.
class DragOut {
public:
    struct Request {
        std::vector<std::string> paths;
        PixelCopy image; // none = the usual pointer
        int hot_x = 0;
        int hot_y = 0;
        std::function<void(bool is_taken)> done;
    };

    // Nobody may hold the pointer.
    explicit DragOut(Request request);

    // Gives up a drag that still runs, and calls `done`.
    ~DragOut();

    bool HasEnded() const { return has_ended_; }

private:
    void Run();

    Request request_;
    std::stop_source stop_;
    bool is_taken_ = false;
    std::atomic<bool> has_ended_ = false;
    PThread thread_;
};
