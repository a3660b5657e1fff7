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

// Nobody plays SoundFonts: the plug-in's audio outputs are silent.
static bool sends_midi(const Track& track)
{
    bool has_notes = track.type != Track::audio && track.type != Track::silent;
    return has_notes && track.instrument.kind == Instrument::midi && !track.IsMuted();
}

void SongFeed::SongChanged(Song& song)
{
    song.PrepareTracks();
    auto published = std::make_unique<PublishedSong>();
    for (Track* track : song.Tracks()) {
        if (sends_midi(*track))
            published->tracks.push_back(
                {track->instrument.channel, track->instrument.port, track->GetEvents()});
    }
    published->tempo_map = *song.GetTempoMap();
    published->length = song.Root().length;
    Publish(std::move(published));
}
