#include "platform/poller.h"

#include "platform/clock.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <vector>

namespace platform {

Poller::Poller() : wake_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) { }

void Poller::Wake()
{
    eventfd_write(wake_.Number(), 1);
}

void Poller::Wait(std::span<const int> descriptors, int64_t until_us)
{
    std::vector<pollfd> watched{{wake_.Number(), POLLIN, 0}};
    for (int descriptor : descriptors)
        watched.push_back({descriptor, POLLIN, 0});

    poll(watched.data(), watched.size(), poll_timeout_until(until_us));

    eventfd_t count;
    eventfd_read(wake_.Number(), &count);
}

}
