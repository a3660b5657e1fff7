#pragma once

#include "song/tempo_map.h"

#include <optional>

// Where in its song a renderer is, while blocks of samples go by. It deals the song out in stretches of
// ticks: each tick once, in the block in which it sounds, whatever the size of the blocks, and also when the
// tempo changes between them.
//
// Samples are those of a clock that runs on while the song loops: the host's position or the manager's clock.
class PlayPosition {
public:
    struct Range {
        int loop_start = 0; // in ticks
        int end = 0; // of the loop or of the song
        bool loops = false;
    };

    struct Stretch {
        int from = 0; // ticks [from, to)
        int to = 0;
        bool begins_round = false; // the loop starts over with it
    };

    // Every block begins with this, then starts, jumps or goes on.
    void BeginBlock(int64_t clock, int frames);

    // The block begins neither before the last one nor far behind its end.
    bool GoesOn() const;

    void Start(const TempoMap& map, int tick); // the tick sounds with the block

    // Where the clock counts the samples of the song itself
    void StartAtClock(const TempoMap& map);

    // New tempos. First the song goes on with the new map from the tick that the old one gives: both between
    // two blocks. A clock that counts samples of the song jumps then. To go on nevertheless the next block
    // either follows it, which is false when it jumps too far for that, or disregards the jump.

    double Tick(const TempoMap& map) const;
    void GoOnFrom(const TempoMap& map, double tick);
    bool FollowClock(const TempoMap& map);
    void IgnoreJump();

    // The block's next stretch, or nothing when all are played. The range may change at any time: a loop that
    // ends before the position starts over at once.
    std::optional<Stretch> Play(const TempoMap& map, const Range& range);

    int NextTick() const { return next_tick_; } // the first one that isn't played
    int64_t SampleOf(const TempoMap& map, int tick) const; // in the current round

private:
    bool StartOver(const TempoMap& map, const Range& range);

    int64_t block_start_ = 0;
    int64_t block_end_ = 0;
    int64_t last_start_ = 0;
    int64_t last_end_ = 0;
    double origin_ = 0; // where the first sample of the song would be; rounds may last fractions of a sample
    int next_tick_ = 0;
};
