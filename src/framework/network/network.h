#pragma once

#include "framework/string.h"
#include "platform/sockets.h"

#include <memory>
#include <vector>

class PMessage;

// One end of a connection over IPv4, or a socket for datagrams. Every call blocks until it is done or the
// time-out has passed. It belongs to one thread.
class PNetEndpoint {
public:
    using Address = platform::SocketAddress;
    using Kind = platform::SocketKind;

    explicit PNetEndpoint(Kind kind = Kind::stream);

    // How long connecting, sending and receiving may take, each call as a whole. -1 = without limit.
    void SetTimeout(int milliseconds) { state_.timeout_ms = milliseconds; }

    // Lets another thread end those calls early. It holds for the socket that is open now.
    void SetStopToken(std::stop_token stop) { socket_.SetStopToken(std::move(stop)); }

    bool IsBound() const { return state_.is_bound; }
    bool IsConnected() const { return state_.is_connected; }
    bool IsListening() const { return state_.is_listening; }
    const Address& LocalAddress() const { return state_.local; }
    const Address& RemoteAddress() const { return state_.remote; }
    int LastError() const { return state_.last_error; } // the system's number of the last failed transfer

    // Opening. Results are 0, or -1; the endpoint is then closed.

    int Open(); // a fresh socket in place of the old one
    void Close();
    int Bind(Address address); // to host 0, any: the local address is then this machine's own
    int BindPort(uint16_t port) { return Bind({0, port}); }
    int Listen(int backlog);

    // By name or dotted address. A name that can't be found connects to nothing.
    int Connect(const char* host, uint16_t port);
    int ConnectAddress(Address address);

    // Null when nobody has come in time; listening goes on. Below 1 = without limit.
    std::unique_ptr<PNetEndpoint> Accept(int timeout_ms);

    // A second endpoint on the same socket: it stays open until both are closed.
    std::unique_ptr<PNetEndpoint> Clone() const;

    // Sending. Results are the number of bytes, all of them, or 0 on failure.

    int Send(const void* data, int length);
    int SendTo(const void* data, int length, Address receiver);
    int SendMessage(const PMessage& message);

    // Receiving

    // The size when all of it has arrived, else -1.
    int Receive(void* target, int size);

    // What is there, at most `size` bytes; 0 on failure or when the peer has closed.
    int ReceiveFrom(void* target, int size, Address* sender = nullptr);

    // A block of at most 16 MiB that follows its length, as SendMessage sends it. Its size, or 0 on failure.
    int ReceiveBlock(std::vector<uint8_t>& block);

    // The same with a message in it, less its pointers.
    int ReceiveMessage(PMessage& message);

    // Below 1 = without limit.
    bool WaitForData(int timeout_ms) const;

private:
    struct State {
        Kind kind = Kind::stream;
        Address local;
        Address remote;
        bool is_bound = false;
        bool is_connected = false;
        bool is_listening = false;
        int timeout_ms = -1;
        int last_error = 0;
    };

    int CloseAfterFailure();
    void KeepError();

    State state_;
    platform::Socket socket_;
};
