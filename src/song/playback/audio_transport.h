#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

class RTSequencer;

// The sample clock of one plug-in. Its audio thread moves it on, block by block; all others read it.
struct AudioTransport {
    std::atomic<int> sample_rate = 48000;
    std::atomic<int64_t> clock = 0; // where the next block starts
    std::shared_ptr<RTSequencer> sequencer; // set before anybody else sees the transport
};

// Makes a transport known to those who have none of their own.
void register_transport(const std::shared_ptr<AudioTransport>& transport);

// The newest registered transport that still lives, or null.
std::shared_ptr<AudioTransport> current_transport();

// Its sample rate, or 48000.
int current_sample_rate();
