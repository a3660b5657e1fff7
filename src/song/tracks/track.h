#pragma once

#include "framework/array.h"
#include "framework/color.h"
#include "framework/deep_ptr.h"
#include "framework/string.h"
#include "music/chords/chord.h"
#include "phrase/controllers/controller_parameters.h"
#include "phrase/controllers/curve.h"
#include "phrase/controllers/phrase_controller.h"
#include "phrase/instance/phrase_instance.h"
#include "phrase/notes/note_event.h"
#include "phrase/pitch/pitch_reference.h"
#include "phrase/services.h"
#include "song/instruments/instrument.h"
#include "song/tracks/midi_event_list.h"

#include <functional>
#include <memory>
#include <vector>

class Song;
class SongFragment;
class TrackEvents;

// A track of a song: the phrases that lie on it and the instrument that plays them.
//
// It belongs to the threads of the editor: hold the song while you use it, and change it within a SongEdit.
// Call InvalidateAll when something changed that is heard. Notes are rendered when somebody asks for them.
class Track : public PhraseTrack {
public:
    enum Type {
        melodic,
        percussion,
        guitar, // chords are voiced as guitars play them
        audio, // heard as audio, never as MIDI
        silent,
    };
    static constexpr int never_muted_by_solo = -100; // an index

    // Plays like the instrument, on its channel. Without one it is the library's first, on a free channel.
    Track(Song* song, int index, const Instrument* played);
    ~Track() override;
    Track(const Track&) = delete;
    Track& operator=(const Track&) = delete;

    Type type = melodic;
    int index = -1; // its number in the song, from 1 on
    Song* song = nullptr; // set by Song::AddTrack

    // What the user sees and hears

    PString name; // with variables: "{preset}", "{ch}", "{chords}"
    ui_hcl_color colour;
    bool mute = false;
    bool solo = false;
    Instrument instrument; // with the channel and port of the track
    int program = 0; // sent at the start: 1 to 128, 0 = none
    Articulation start_key_switch; // sent at the start, too

    PString GetDisplayName() const;
    bool IsMuted() const; // itself, or by another track's solo
    int GetTransposition() const; // in semitones: that of the "Transpose" variation
    void SetVolume(float volume);

    // The track keeps its channel. Only a track that was made without an instrument gets a channel that suits
    // the first one it is given. Null is the library's first instrument.
    void SetInstrument(const Instrument* new_instrument);

    // Harmony

    // How chords are voiced for phrases that have no voicing of their own. By default each chord keeps its
    // voicing.
    PhraseInstance::Voicing voicing;

    // The pitch that automatically transposed phrases follow, in place of the song's global one.
    PhraseController phrase_envelope;
    bool uses_own_envelope = false;

    // Phrases, in order of position

    const std::vector<std::shared_ptr<PhraseInstance>>& Instances() const { return instances_; }

    // Puts a phrase on the track at that tick. False when it can't lie there: the track then doesn't keep it.
    // A phrase of length 0 becomes a bar long. On a percussion track, generators of melodies are set to give
    // only their rhythm.
    bool AddPhraseInstance(std::shared_ptr<PhraseInstance> instance, int tick);

    // If it was the parent of other phrases, the first of them becomes independent and the parent of the
    // rest.
    void RemovePhraseInstance(PhraseInstance* instance);

    // Call it after moving phrases or changing their parents: it sorts them, renews their links and removes
    // those that can't stay where they are.
    void NormalizeInstanceLinks();

    int ClearInstanceMarks(); // gives how many were marked

    // A ghost track mirrors the phrases of this other track, anew whenever that one is rendered.
    Track* ghost_source = nullptr;
    bool ghost_takes_final_notes = false; // with the changes that variations make to that whole track

    drummap drum_map; // of a percussion track
    void ApplyDrumMap(const drummap& new_map); // its phrases go on playing the same drums

    // Variations of all phrases, and the track's own automation

    TArray<DeepPtr<PhraseController>> controllers; // the first is "Expression", or "Audio Gain"
    MIDICCCurveList curves;
    void MergeCurveRanges(const TArray<CurveAnchor>& moves) { curves.RemapCurves(moves); }

    // Rendering

    void InvalidateAll() override; // this track and all others of the song
    void Render(); // what the phrase editor shows; Song::PrepareTracks does what is played

    // The MIDI notes that were rendered last lie between these. Both are PhraseInstance::no_pitch_yet when
    // there were none.
    int lowest_note = 64;
    int highest_note = 64;

    enum class Filter { none, of_song }; // see Song::instance_filter

    // The events of [from, to), rendered first where needed. The program and the like go with tick 0.
    void RenderRange(int from, int to, MidiEventList& list, Filter filter = Filter::none);
    void RenderMarked(MidiEventList& list); // those of the marked instances
    const MidiEventList& GetEventList() const; // what Song::RenderRange filled last
    std::shared_ptr<const TrackEvents> GetEvents(); // all, for playing

    // Adds the track's audio, from a sample of the song on, to a stereo output.
    void RenderAudio(int64_t start_sample, float* output, int frame_count);
    PhraseDef::Peaks peaks; // the loudest samples of RenderAudio so far; the level meter resets them

    // Rewrites the pitches of a phrase's stored notes as that kind (chord tones, say), relative to the chords
    // and scales under the phrase. It sounds as before, and follows when the chords change. Its transposition
    // is reset. Generated phrases are left alone.
    void ReharmonizeInstance(PitchKind kind, PhraseInstance& instance);

    // What phrases ask of their track

    bool IsReady() const override { return is_rendered_; }
    bool IsPercussion() const override { return type == percussion; }
    bool UsesGuitarVoicing() const override;
    bool TakesSecondBakedList() const override { return ghost_takes_final_notes; }
    const PhraseController* ExpressionController() const override;
    void AddWaitingInstance(PhraseInstance* instance) override;
    controller_parameters* PrepareRenderContext(PhraseInstance* instance, int song_tick) override;
    const MyChord* GetChordAt(int song_tick) const override;
    const Scale* GetScaleAt(int song_tick) const override;
    int ClampToSong(int song_tick) const override;

private:
    friend class Song;
    friend class TrackRenderer;

    void SortInstances();
    void ReleaseInstance(int place);
    bool CanStay(int place) const;
    void LinkConnectingInstances();
    void SyncGhostInstances();

    void ForgetNoteRange();
    void RenderInvalidated();
    void RenderWaitingInstances();
    void RenderInstances(const TList<PhraseInstance*>& instances);
    template <typename Predicate> void Emit(int from, int to, MidiEventList& list, Predicate takes);

    std::vector<std::shared_ptr<PhraseInstance>> instances_;
    bool is_dirty_ = false;
    bool is_rendered_ = false; // in the pass that is under way
    TList<PhraseInstance*> waiting_instances_; // until the tracks of their parents are rendered

    void SetContextTime(const SongFragment& fragment, int song_tick);
    void SetContextScales(const PhraseInstance& instance);
    void TellWhatEnds(const SongFragment& fragment, int song_tick);
    controller_parameters context_;
    mutable MyChord chord_there_; // what the phrase asked for last, like the scale
    mutable Scale scale_there_;

    MidiEventList event_lists_[2];
    std::shared_ptr<const TrackEvents> events_; // null: not made since the last rendering
    bool needs_channel_ = false;
    float volume_ = 1;
};

// Hears that a track that has changed is about to render the ticks [from, to). One for the process: set it
// before any song is rendered.
inline std::function<void(int from, int to, Track& track)> render_progress_hook;

// Makes a phrase independent: it gets its own copy of what it took from its parent.
void release_from_parent(PhraseInstance& instance);
