#pragma once

#include "framework/threads/handover.h"
#include "song/playback/published_song.h"
#include "song/song.h"

// Carries a song to the audio thread: after every edit it publishes a PublishedSong, which arrives with the
// next block.
class SongFeed : private SongListener {
public:
    SongFeed() = default;
    ~SongFeed() override { SetSong(nullptr); }

    // Editing threads, one at a time

    void SetSong(std::shared_ptr<Song> song); // null = silence
    const std::shared_ptr<Song>& GetSong() const { return song_; }
    void Publish(std::unique_ptr<PublishedSong> state) { published_.Send(std::move(state)); }

    // The audio thread. Null before the first song. A newer state is first shown to
    // `replace(PublishedSong* old, PublishedSong& newer)`, while the old one is still there.
    template <typename Replace> PublishedSong* Receive(Replace replace)
    {
        return published_.Receive(replace);
    }

private:
    void SongChanged(Song& song) override;

    std::shared_ptr<Song> song_;
    Handover<PublishedSong> published_;
};
