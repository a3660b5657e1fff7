#pragma once

#include "platform/descriptor.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <stop_token>
#include <string>

namespace platform {

enum class SocketKind { stream, datagram };

// IPv4, both numbers in the order of arithmetic: 127.0.0.1 is 0x7f000001.
struct SocketAddress {
    uint32_t host = 0; // 0 = every address of this machine
    uint16_t port = 0; // 0 = any free one

    bool operator==(const SocketAddress&) const = default;
};

// The first address of a host, given by name or in dotted form. May ask the network.
std::optional<uint32_t> find_host(const std::string& name);

std::string host_name(); // of this machine

// A socket. What may have to wait gives up at a time of the steady clock in microseconds, or never does.
// Failures leave their reason in errno.
class Socket {
public:
    static constexpr int64_t never = INT64_MAX;

    Socket() = default;
    explicit Socket(SocketKind kind);

    explicit operator bool() const { return static_cast<bool>(descriptor_); }
    void Close() { descriptor_.Close(); }
    Socket Duplicate() const;

    // Once another thread asks for a stop, every wait gives up within a fiftieth of a second.
    void SetStopToken(std::stop_token stop) { stop_ = std::move(stop); }

    bool Bind(SocketAddress address);
    bool Listen(int backlog);
    bool Connect(SocketAddress address, int64_t deadline_us);
    Socket Accept(int64_t deadline_us);

    SocketAddress LocalAddress() const;
    SocketAddress RemoteAddress() const;

    // At least one byte is transferred, not always all. Received: 0 when the peer has closed, -1 on failure.

    int Send(std::span<const std::byte> bytes, int64_t deadline_us);
    int SendTo(std::span<const std::byte> bytes, SocketAddress receiver, int64_t deadline_us);
    int Receive(std::span<std::byte> target, int64_t deadline_us, SocketAddress* sender = nullptr);

    bool WaitForData(int64_t deadline_us) const;

private:
    explicit Socket(int number) : descriptor_(number) { }

    Descriptor descriptor_;
    std::stop_token stop_;
};

}
