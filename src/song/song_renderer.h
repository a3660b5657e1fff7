#pragma once

#include "song/song_feed.h"

#include <functional>

class MidiOutput;

// Plays one song. The one that the renderer manager has first follows the host; the others are previews,
// which run on the manager's own clock and go when they have finished.
//
// What editing threads ask for reaches the audio thread as commands, in order, with its next block.
class RTSongRenderer {
public:
    RTSongRenderer(std::shared_ptr<Song> song, bool is_preview);
    ~RTSongRenderer();

    // Editing threads. Ticks are those of the song; a loop end of -1 is the song's end.

    void SetSong(std::shared_ptr<Song> song); // goes on at the same position
    std::shared_ptr<Song> GetSong() const;

    void Start(
        int start, int loop_start, int loop_end, bool loop); // stopping ends what the sequencer plays, too
    void PlayFrom(int start, int loop_start, int loop_end, bool loop);
    void SetLoop(int loop_end, bool loop); // the loop starts where playing did
    void SetStart(int start, int loop_end);
    void Stop(bool finished); // finished: a preview that goes

    // As of the last block. Nobody may wait for a change: without the host's audio there are no blocks.

    bool IsPlaying() const;
    bool IsLooping() const;
    int StartTick() const;
    int64_t SongPosition() const; // in samples
    int SongTick() const;

    // Called at every start and loop wrap, and at the end. They may run on the audio thread: they only post.
    // Set them before the renderer joins the manager.
    std::function<void(int start, float tempo)> on_start;
    std::function<void()> on_finish;

    // The audio thread

    struct Block {
        bool started = false; // the host's transport, with this block
        bool tempo_jump = false; // the position jumps because the tempo changed: go on playing
        bool follows_host = false;
        int64_t position = 0; // of the host's song, or of the manager's clock
        int offset = 0; // in the host's block
        int frames = 0;
    };
    void RenderBlock(const Block& block, MidiOutput& output);
    bool IsRetired() const;
};
