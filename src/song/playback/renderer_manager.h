#pragma once

#include "framework/threads/handover.h"
#include "song/playback/audio_transport.h"
#include "song/playback/midi_output.h"

#include <memory>
#include <mutex>

class RTSongRenderer;
class TempoMap;

// The playing side of one plug-in: its renderers and its sequencer, which the audio thread turns into MIDI
// for the host, block by block.
class RTSongRendererManager {
public:
    RTSongRendererManager();
    ~RTSongRendererManager(); // after the last block

    // Once, before the first block. The transport gets the sequencer and becomes known to all.
    void SetTransport(std::shared_ptr<AudioTransport> transport);
    const std::shared_ptr<AudioTransport>& Transport() const { return transport_; } // null before

    // Editing threads. The id is any address by which the owner wants to find the renderer again. A renderer
    // with the same id is replaced, at its place; what it plays ends with the next block. The first one
    // follows the host.
    void AddRenderer(std::shared_ptr<RTSongRenderer> renderer, const void* id);
    std::shared_ptr<RTSongRenderer> FindRenderer(const void* id) const; // null when there is none any more

    // The audio thread

    // The tempo of this plug-in's host, for the songs that follow it. Until it is set they take `host_tempo`.
    void SetHostTempo(float tempo) { host_tempo_ = tempo; }

    // Renders a stretch of the host's block and appends what is to be sent, track by track. What doesn't fit
    // into `events` comes first in the next block. `position` is that of the host's song, in samples;
    // `offset` is where in the block the stretch begins.
    void RenderBlocks(
        bool playing, int64_t position, int offset, int frames, int& count, std::span<MidiEvent> events);

    // Ends every note of every renderer, at that offset of the host's block, and appends what is to be sent.
    // The songs play on.
    void AllNotesOff(int offset, int& count, std::span<MidiEvent> events);

    // The tempo map of the song that follows the host, to compute the positions of the next block with. Null
    // without a song. `has_changed` says that the map differs from that of the last call, by a new tempo of
    // the host or by an edit: then compute the position anew and call MarkTempoJump.
    const TempoMap* HostTempoMap(bool& has_changed);

    // The next position isn't a jump: the song goes on.
    void MarkTempoJump() { tempo_jump_ = true; }

    // The next position is a jump, however near it is. The song starts so many samples before it: what begins
    // in them is late, and sent at once.
    void MarkJump(int missed)
    {
        jumps_ = true;
        missed_ = missed;
    }

    // In the next stretch the host's song plays nothing from this position on.
    void MarkLimit(int64_t position) { limit_ = position; }

private:
    struct Player {
        std::shared_ptr<RTSongRenderer> renderer;
        const void* id = nullptr;
    };
    using Players = std::vector<Player>;

    const Players& TakePlayers();
    float HostTempo() const;
    void EndAllNotes(int offset);
    void SendDueEvents(int64_t clock, int offset, int frames);

    std::shared_ptr<RTSequencer> sequencer_;
    std::shared_ptr<AudioTransport> transport_;

    mutable std::mutex players_mutex_; // between editing threads
    Players players_;
    Handover<Players> sent_players_;

    // The audio thread's
    MidiOutput output_;
    bool was_playing_ = false;
    float host_tempo_ = 0;
    bool tempo_jump_ = false;
    bool jumps_ = false;
    int missed_ = 0;
    int64_t limit_ = INT64_MAX;
};
