#pragma once

#include "framework/callback_list.h"

#include <cstdint>

// Tells its subscribers about events, each of which is one bit.
class Publisher {
public:
    static constexpr uint32_t going_away = 0x80000000;

    // Gets the publisher, those of the events that it subscribed to, and what belongs to them: the index of a
    // row.
    using Subscriber = std::function<void(Publisher*, uint32_t events, intptr_t value)>;

    Publisher() = default;
    Publisher(const Publisher&) = delete;
    Publisher& operator=(const Publisher&) = delete;
    virtual ~Publisher() { Notify(going_away, 0); }

    // The owner is any address by which the subscriber takes itself out again.
    void Subscribe(const void* owner, uint32_t events, Subscriber subscriber);
    void Unsubscribe(const void* owner) { subscribers_.Remove(owner); }

    void Notify(uint32_t events, intptr_t value) { subscribers_.Call(events, value); }

private:
    CallbackList<uint32_t, intptr_t> subscribers_;
};
