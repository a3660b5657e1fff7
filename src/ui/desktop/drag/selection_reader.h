#pragma once

#include "ui/desktop/drag/xdnd_connection.h"

#include <cstdint>
#include <optional>
#include <string>

union _XEvent;

// Fetches the list of addresses that another program drags. It may take its time, never answer, or send far
// too much.
class SelectionReader {
public:
    static constexpr size_t most_bytes = 4 << 20; // longer lists are refused

    SelectionReader(XdndConnection& connection, int64_t patience_us)
        : connection_(connection), patience_us_(patience_us)
    {
    }

    // The time is that of the message that caused it. Forgets what was asked before.
    void Ask(unsigned long time);
    void HandleEvent(const _XEvent& event);

    // The answer, once; empty while it may still come. Who gives nothing gives an empty text.
    std::optional<std::string> Take();

private:
    enum class State { idle, asked, in_parts, ended };

    void ReadPart();
    void End(std::string text);

    XdndConnection& connection_;
    int64_t patience_us_;
    State state_ = State::idle;
    unsigned long time_ = 0;
    int64_t due_us_ = 0;
    std::string text_;
};
