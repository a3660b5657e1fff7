#pragma once

#include "framework/buffer.h"
#include "plugin/host_transport.h"
#include "song/playback/midi_event.h"

#include <vector>

// Writes down what a plug-in sends, for a Standard MIDI File. Each message stands at its time since the start
// of the recording, whatever loops or jumps the transport made.
class MidiRecording {
public:
    explicit MidiRecording(int sample_rate) : sample_rate_(sample_rate) { }

    void AddBlock(int frames, std::span<const MidiEvent> events);

    // One track, with the transport's tempo and time signature in front.
    void WriteTo(PBuffer& file, const HostTransport& transport) const;

private:
    struct Message {
        int64_t sample;
        MidiEvent event;
    };

    const int sample_rate_;
    int64_t length_ = 0; // in samples
    std::vector<Message> messages_;
};
