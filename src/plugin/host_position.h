#pragma once

#include "framework/fixed_array.h"
#include "plugin/host_transport.h"

#include <optional>

class TempoMap;

// Leads a song along with the host's transport. For each block of the host it tells which stretches of the
// song are to be played, through starts, jumps, loops and changes of tempo.
class HostPosition {
public:
    struct Song {
        const TempoMap* time = nullptr; // null = there is no song
        bool has_new_time = false; // samples mean other ticks than in the block before

        // The tick where playing starts, wherever the host does. None: where the host does.
        std::optional<int> start = {};
    };

    struct Stretch {
        bool is_playing = false; // otherwise the host stands, or hasn't come to the song yet
        int64_t position = 0; // in samples of the song
        int offset = 0; // in the host's block
        int frames = 0;
        bool begins_round = false; // the host's loop starts over with it
        int64_t limit = INT64_MAX; // what lies at this sample of the song or later is behind the host's loop

        bool operator==(const Stretch&) const = default;
    };

    struct Plan {
        static constexpr int most_stretches =
            16; // a loop that comes round more often in a block loses rounds

        FixedArray<Stretch, most_stretches> stretches; // together up to four frames longer than the block
        bool has_new_tempo = false; // so the position jumps, but the song goes on
    };
    Plan Follow(const HostTransport& host, int frames, const Song& song);

private:
    struct Place {
        int64_t sample = 0; // of the host
        double beat = 0; // in quarter notes
    };

    struct Loop;

    void Start(Place& place, const Song& song);
    bool MeetLoop(Place& place, const Loop& loop, const Song& song) const;
    void GoOn(Place& place, bool must_anchor, const Song& song);
    int64_t SongPosition(const Song& song, bool goes_on) const;
    void AddStretches(Plan& plan, Stretch rest, const std::optional<Loop>& loop, const Song& song);
    void AnchorAt(const Place& place, const Song& song);
    bool TakeTempo(double tempo);

    bool is_playing_ = false;
    int64_t host_anchor_ = 0; // when the host is at this sample
    int64_t song_anchor_ = 0; // the song is at this one
    int64_t lead_ = 0; // samples by which the song is ahead of the host's beat, when it has its own start

    double tempo_ = 0;

    // The last block
    Place last_; // where it began
    double last_host_beat_ = 0; // what the host said about that
    int64_t last_position_ = 0; // of its last stretch
    bool has_wrapped_ = false; // the loop started over inside it
    double expected_tick_ = 0; // where the host should be behind it
};
