#include "song/song_feed.h"

#include "song/track.h"

void SongFeed::SetSong(std::shared_ptr<Song> song)
{
    if (song_)
        song_->RemoveListener(this);
    song_ = std::move(song);
    if (song_)
        song_->AddListener(this); // which publishes it
    else
        Publish(std::make_unique<PublishedSong>());
}

void SongFeed::SongChanged(Song& song)
{
    song.PrepareTracks();
    auto published = std::make_unique<PublishedSong>();
    for (Track* track : song.Tracks()) {
        if (track->type != Track::audio && track->type != Track::silent && !track->IsMuted()) {
            const Instrument& instrument = track->instrument;
            published->tracks.push_back(
                {instrument.kind, instrument.channel, instrument.port, track->GetEvents()});
        }
    }
    published->tempo_map = *song.GetTempoMap();
    published->length = song.Root().length;
    Publish(std::move(published));
}
