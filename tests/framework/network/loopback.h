#pragma once

#include "framework/network/network.h"

constexpr uint32_t this_machine = 0x7f000001;

// A server that only this machine can reach, on a free port.
struct LoopbackServer {
    PNetEndpoint endpoint;
    uint16_t port;

    LoopbackServer()
    {
        endpoint.Bind({this_machine, 0});
        endpoint.Listen(1);
        port = endpoint.LocalAddress().port;
    }
};

// Two connected endpoints.
struct LoopbackPair {
    LoopbackServer server;
    PNetEndpoint client;
    std::unique_ptr<PNetEndpoint> peer;

    LoopbackPair()
    {
        client.ConnectAddress({this_machine, server.port});
        peer = server.endpoint.Accept(1000);
    }
};
