#pragma once

#include "song/audio_transport.h"
#include "song/midi_event.h"

#include <memory>
#include <span>

class RTSequencer;
class RTSongRenderer;
struct Instrument;

// The playing side of one plug-in: its renderers and its sequencer, which the audio thread turns into MIDI
// for the host, block by block.
//
// The audio thread frees nothing. Renderers that have finished are kept for three seconds at least, and freed
// by the next one that joins.
class RTSongRendererManager {
public:
    RTSongRendererManager();
    ~RTSongRendererManager(); // after the last block

    const std::shared_ptr<RTSequencer>& Sequencer() const;

    // Switches the sequencer to the transport's clock, for good.
    void SetTransport(std::shared_ptr<AudioTransport> transport);
    const std::shared_ptr<AudioTransport>& Transport() const; // null before

    // Editing threads. The id is whatever the owner finds it by again. A renderer with the same id is
    // replaced, at its place; what it plays ends with the next block. The first one follows the host.
    void AddRenderer(std::shared_ptr<RTSongRenderer> renderer, const void* id);
    std::shared_ptr<RTSongRenderer> FindRenderer(const void* id) const;

    // The audio thread

    // Renders a stretch of the host's block and appends what is to be sent. What doesn't fit into `events`
    // comes first in the next block. `position` is that of the host's song, in samples; `offset` is where in
    // the block the stretch begins.
    void RenderBlocks(
        bool playing, int64_t position, int offset, int frames, int& count, std::span<MidiEvent> events);

    // The host changed its tempo: the next position isn't a jump.
    void MarkTempoJump();
};

// Notes for the user's ears, and silence. Without a transport they go to the process's current one.

void rt_preview_note_on(int channel, int note, int velocity, AudioTransport* transport = nullptr);
void rt_preview_note_off(int channel, int note, int velocity, AudioTransport* transport = nullptr);
void rt_send_all_notes_off(const Instrument& instrument, int channel, AudioTransport* transport = nullptr);

// The length is in ticks.
void rt_schedule_preview_note(float tempo, const Instrument& instrument, int channel, int length, int note,
    int velocity, AudioTransport* transport = nullptr);
