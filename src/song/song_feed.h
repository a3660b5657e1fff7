#pragma once

#include "framework/handover.h"
#include "song/published_song.h"
#include "song/song.h"

// Keeps somebody who plays a song up to date: every edit reaches the audio thread with its next block.
class SongFeed : private SongListener {
public:
    SongFeed() = default;
    ~SongFeed() override { SetSong(nullptr); }

    // Editing threads, one at a time

    void SetSong(std::shared_ptr<Song> song); // null = silence
    const std::shared_ptr<Song>& GetSong() const { return song_; }

    // The audio thread. Null before the first song. A new state has another address than the one before, and
    // that one is gone.
    PublishedSong* Receive() { return published_.Receive(); }

private:
    void SongChanged(Song& song) override;

    std::shared_ptr<Song> song_;
    Handover<PublishedSong> published_;
};
