// Wraps a single phrase in a song, so that it can be previewed or exported.

#include "song/song.h"
#include "song/tracks/track.h"

static std::shared_ptr<Song> make_phrase_song(float tempo, const Scale* scale)
{
    auto song = std::make_shared<Song>();
    song->SetTitle("phrase");
    SongFragment& root = song->Root();
    root.tempo = tempo > 0 ? tempo : 120;
    root.time_signature = {4, 4};
    root.scale = scale ? *scale : Scale::FromName("Major");
    return song;
}

static int length_of(PhraseInstance& phrase)
{
    int length = phrase.GetRootLength();
    return length == 0 ? ticks_per_whole : length;
}

static void add_phrase_track(
    Song& song, const char* name, std::shared_ptr<PhraseInstance> phrase, const Instrument* instrument)
{
    song.MarkStructureChanged();
    Track* track = song.AddTrack(std::make_unique<Track>(&song, 1, instrument));
    track->name = name;
    track->AddPhraseInstance(std::move(phrase), 0);
}

std::shared_ptr<Song> Song::MakePreviewSong(const PhraseInstance& phrase, const MyChord* chord, float tempo,
    const Scale* scale, const Instrument* instrument)
{
    auto copy = std::make_shared<PhraseInstance>(phrase);
    if (copy->parent)
        release_from_parent(*copy);
    copy->transposition = 0;
    copy->transposition_mode = Transposition::octaves;
    std::shared_ptr<Song> song = make_phrase_song(tempo, scale);
    song->root_.chord = chord ? *chord : MyChord::Major();
    song->root_.length = length_of(*copy);
    add_phrase_track(*song, "PhIPreviewTrack", std::move(copy), instrument);
    return song;
}

std::shared_ptr<Song> Song::MakeStructuredPreviewSong(
    std::shared_ptr<PhraseInstance> phrase, float tempo, const Scale* scale, const Instrument* instrument)
{
    std::shared_ptr<Song> song = make_phrase_song(tempo, scale);
    SongFragment* fragment = &song->root_;
    for (const char* name : {"Part", "Line", "chd"}) {
        fragment = fragment->AddChild(std::make_unique<SongFragment>());
        fragment->name = name;
    }
    fragment->chord = MyChord::Major();
    fragment->length = length_of(*phrase);
    add_phrase_track(*song, "PhIRPreviewTrack", std::move(phrase), instrument);
    return song;
}
