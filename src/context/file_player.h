#pragma once

#include "context/hosted_context.h"

#include <memory>
#include <mutex>
#include <span>
#include <vector>

class MidiFileImport;
class RTSongRenderer;
class RTSongRendererManager;

// Plays a MIDI file in step with the host, at the host's tempo. The file itself is the state.
class FilePlayer : public HostedContext {
public:
    explicit FilePlayer(RTSongRendererManager& manager);
    ~FilePlayer() override;

    void Serialize(PBuffer& out) override;
    bool Unserialize(PBuffer& in) override;
    bool DropFile(const PString& path) override;
    void OnHostTransport(bool running) override { }
    bool SetHostTempo(float tempo) override { return true; }
    std::optional<TickRange> LoopRange() const override { return std::nullopt; }

private:
    bool Play(std::span<const uint8_t> file); // nothing = silence

    std::shared_ptr<RTSongRenderer> renderer_;
    std::mutex mutex_;
    std::vector<uint8_t> file_; // that plays
};
