#pragma once

#include "framework/objects/message.h"

#include <mutex>

// The functions that want a looper's messages, by code. Any thread may add and remove them, and so may they
// themselves.
class MessageHandlers {
public:
    using Function = bool (*)(void* argument, PMessage* message);
    static constexpr uint32_t any_message = fourcc("****");

    // The same three together are registered once.
    void Add(uint32_t what, Function function, void* argument);
    void Remove(void* argument);

    // To the message's own handler, then to its target, then to the functions for its code, the newest first,
    // until one answers true. False when nobody took it.
    bool Dispatch(PMessage& message) const;

    // A 'BOOL' value "quit" decides, or without one the newest function for the request's code, if any.
    bool GrantsQuit(const PMessage& request) const;

private:
    struct Handler {
        uint32_t what;
        Function function;
        void* argument;

        bool operator==(const Handler&) const = default;
    };

    std::vector<Handler> All() const;
    bool Has(const Handler& handler) const;

    mutable std::mutex mutex_; // never held while anything else is locked
    std::vector<Handler> handlers_; // the newest first
};
