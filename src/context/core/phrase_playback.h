#pragma once

#include "context/phrase_state.h"

#include <atomic>
#include <mutex>

class RTSongRenderer;
class RTSongRendererManager;
class Song;

// Makes a phrase heard: in step with the host, as a preview, and note by note. It owns the renderers, and
// gives each a song of its own with a copy of the notes.
//
// One editing thread at a time, but for the two calls that say otherwise.
class PhrasePlayback {
public:
    // Any tempo may be SongFragment::follow_host_tempo.
    struct Tempos {
        float preview;
        float with_host;
    };

    explicit PhrasePlayback(RTSongRendererManager& manager);
    ~PhrasePlayback();

    // What plays goes on at the same position.
    void UpdateSong(const PhraseNoteList& notes, Tempos tempos);
    void SetLoop(std::optional<TickRange> range, bool loops);

    // Plays the loop's range, or else from the cursor on: from the start when that is at the end. False when
    // there is no instrument for it.
    bool StartPreview(const PhraseNoteList& notes, float tempo);
    void StopPreview();

    void SetCursor(int tick) { cursor_ = tick; }
    void ForgetCursor() { cursor_ = preview_start_ = 0; }
    void OnHostTransport(bool running);

    // Sounds the notes that begin in the range, all at once.
    void PlayNotes(const PhraseNoteList& notes, TickRange range, float tempo);
    void SilenceNotes();

    // From any thread. LoopRange also serves the audio thread, and gives nothing while the loop is off.
    Playback GetPlayback() const;
    std::optional<TickRange> LoopRange() const;

private:
    void SendLoop(RTSongRenderer& renderer) const;
    void ReplacePreview(std::shared_ptr<RTSongRenderer> preview);

    RTSongRendererManager& manager_;
    const std::shared_ptr<RTSongRenderer> with_host_;

    mutable std::mutex preview_mutex_; // held to replace the pointer, and by other threads to read it
    std::shared_ptr<RTSongRenderer> preview_;
    int preview_start_ = 0; // where the cursor stood then

    std::optional<TickRange> range_;
    bool loops_ = false;
    std::atomic<TickRange> looped_range_ = TickRange(); // empty while it doesn't loop in one
    std::atomic<int> cursor_ = 0;
    std::atomic<bool> host_plays_ = false;
};

// A song in 4/4 whose only track, "Quorvane", sends the notes to the host.
std::shared_ptr<Song> make_phrase_song(const PhraseNoteList& notes, float tempo, const Scale* scale);
