#pragma once

#include "framework/network/network.h"

#include <string>

// What an HTTP server says in front of a body. Numbers are -1 and texts empty when it didn't tell.
struct HttpHeaders {
    int status = -1;
    int version = -1; // 11 = HTTP/1.1, 0 = unreadable
    int content_length = -1;
    bool is_chunked = false;
    PString content_type;
    PString content_encoding;
};

// Fetches one page by HTTP: connect, then get it. Both together must be done within the time limit, and
// fail soon after a stop is asked for. Only the system's search for a host's address may take longer.
class PHttpClient {
public:
    explicit PHttpClient(int time_limit_ms = 20'000, std::stop_token stop = {})
        : time_limit_ms_(time_limit_ms), stop_(std::move(stop))
    {
    }

    // 0 or -1.
    int Connect(const PString& host, uint16_t port = 80);

    // Asks the connected host for a path; null = "/". Then the connection is closed.
    // 0 when a body of at most 1 MiB has been read, whatever the status, else -1. A body that only the end of
    // the connection ends has a zero byte behind it, which counts in its size.
    int Get(const char* path, std::string& body);

    const HttpHeaders& LastHeaders() const { return headers_; }

private:
    int time_limit_ms_;
    std::stop_token stop_;
    int64_t deadline_us_ = 0;
    PString host_;
    PNetEndpoint endpoint_;
    HttpHeaders headers_;
};
