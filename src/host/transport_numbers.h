#pragma once

#include "framework/string.h"
#include "plugin/host_transport.h"

class Transport;

// A number of the transport as musicians read it and change it, step by step.
struct TransportNumber {
    PString (*text)(const HostTransport& now);

    // So many steps up, or down when negative. Fine steps are smaller where that makes sense.
    void (*change)(Transport& transport, int steps, bool is_fine);
};

// The numbers that the transport bar shows.
struct TransportNumbers {
    static const TransportNumber position;
    static const TransportNumber tempo;
    static const TransportNumber numerator;
    static const TransportNumber denominator;
    static const TransportNumber loop_start;
    static const TransportNumber loop_end;
};
