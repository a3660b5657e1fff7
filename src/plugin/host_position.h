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

        bool operator==(const Stretch&) const = default;
    };

    struct Plan {
        FixedArray<Stretch, 3> stretches; // together up to four frames longer than the block
        bool has_new_tempo = false; // so the position jumps, but the song goes on
    };
    Plan Follow(const HostTransport& host, int frames, const Song& song);

private:
    struct Place {
        int64_t sample = 0; // of the host
        double beat = 0; // in quarter notes
    };

    void Start(const Place& place, const Song& song);
    Place GoOn(Place place, const HostTransport& host, const Song& song, bool has_new_tempo);
    void AddStretches(Plan& plan, int offset, int frames, const HostTransport& host, const Song& song);
    void AnchorAt(const Place& place, const Song& song);
    bool TakeTempo(double tempo);

    bool is_playing_ = false;
    int64_t host_anchor_ = 0; // when the host is at this sample
    int64_t song_anchor_ = 0; // the song is at this one
    bool follows_beats_ = false; // the song is where the host is

    double tempo_ = 0;
    Place last_; // where the last block began
    double last_host_beat_ = 0; // what the host said about it
};
