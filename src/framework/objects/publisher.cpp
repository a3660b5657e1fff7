#include "framework/objects/publisher.h"

void Publisher::Subscribe(const void* owner, uint32_t events, Subscriber subscriber)
{
    subscribers_.Add(
        owner, [this, events, subscriber = std::move(subscriber)](uint32_t published, intptr_t value) {
            if (published & events)
                subscriber(this, published & events, value);
        });
}
