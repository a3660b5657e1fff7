#pragma once

#include "framework/array.h"
#include "framework/color.h"
#include "framework/deep_ptr.h"
#include "framework/string.h"
#include "music/chord.h"
#include "phrase/controller_parameters.h"
#include "phrase/curve.h"
#include "phrase/note_event.h"
#include "phrase/phrase_controller.h"
#include "phrase/phrase_instance.h"
#include "phrase/services.h"
#include "song/instrument.h"
#include "song/midi_event_list.h"

#include <memory>
#include <vector>

class Song;
class SongFragment;
class TrackEvents;

// A line of a song: the phrases that lie on it and the instrument that plays them.
//
// It belongs to the threads of the editor: change it within a SongEdit, and call InvalidateAll when notes
// change. Notes are rendered when somebody asks for them.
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
    Track(Song* song, int index, const Instrument* instrument);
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
    float Volume() const { return volume_; }
    void SetVolume(float volume);
    void SetInstrument(const Instrument* new_instrument); // keeps the channel; null = the library's first

    // Harmony

    // Of phrases that leave it to the track. At first chords keep their own.
    PhraseInstance::Voicing voicing;
    std::unique_ptr<PhraseController> phrase_envelope; // null: instances follow the song's

    // Phrases, in order of position

    const std::vector<std::shared_ptr<PhraseInstance>>& Instances() const { return instances_; }

    // False: there is no place for it, and it is still the caller's alone. One of length 0 becomes a bar
    // long.
    bool AddPhraseInstance(std::shared_ptr<PhraseInstance> instance, int tick);
    void RemovePhraseInstance(PhraseInstance* instance); // those that followed it go on by themselves
    void NormalizeInstanceLinks();
    void SetNeedsResort(bool normalize);
    int ClearInstanceMarks(); // gives how many were marked

    // Shows the phrases of another track, as they are after each of its renderings.
    Track* ghost_source = nullptr;
    bool ghost_takes_final_notes = false;
    void SyncGhostInstances();

    drummap drum_map; // of a percussion track
    void ApplyDrumMap(const drummap& new_map); // its phrases go on playing the same drums

    // Variations of all phrases, and the track's own automation

    TArray<DeepPtr<PhraseController>> controllers; // the first is "Expression", or "Audio Gain"
    MIDICCCurveList curves;

    // Rendering

    void InvalidateAll() override; // this track and all others of the song
    void Invalidate(int from, int to); // this track alone
    bool IsDirty() const { return is_dirty_; }
    void RenderInvalidated(); // what is played
    void Render(); // what the phrase editor shows

    // The events of [from, to), rendered first where needed.
    void RenderRange(int from, int to, MidiEventList& list);
    void RenderMarked(MidiEventList& list); // those of the marked instances
    const MidiEventList& GetEventList() const; // what Song::RenderRange filled last
    std::shared_ptr<const TrackEvents> GetEvents(); // all, for playing

    // Adds the track's audio, from a sample of the song on, to a stereo output.
    void RenderAudio(int64_t start_sample, float* output, int frame_count);

    // Tells the stored notes of a phrase by the harmony around them: see PitchReference.
    void ReharmonizeInstance(int reference_kind, PhraseInstance* instance);

    // What phrases ask of their track

    bool IsReady() const override { return is_rendered_; }
    bool IsPercussion() const override { return type == percussion; }
    bool HasGuitarVoicing() const override;
    bool TakesSecondBakedList() const override { return !ghost_takes_final_notes; }
    const PhraseController* ExpressionController() const override;
    void AddWaitingInstance(PhraseInstance* instance) override;
    controller_parameters* PrepareRenderContext(PhraseInstance* instance, int song_tick) override;
    const MyChord* GetChordAt(int song_tick) const override;
    const Scale* GetScaleAt(int song_tick) const override;
    int ClampToSong(int song_tick) const override;

private:
    friend class Song;

    std::vector<std::shared_ptr<PhraseInstance>> instances_;
    bool needs_resort_ = false;

    bool is_dirty_ = false;
    int dirty_start_ = 0; // in ticks
    int dirty_end_ = 0;
    bool is_rendered_ = false; // in the pass that is under way
    TList<PhraseInstance*> waiting_instances_; // until the tracks of their parents are rendered

    MidiEventList event_lists_[2];
    void SetContextTime(const SongFragment& fragment, int song_tick);
    void SetContextScales(const PhraseInstance& instance);
    void TellWhatEnds(const SongFragment& fragment, int song_tick);
    controller_parameters context_;
    mutable MyChord chord_there_; // what the phrase asked for last, like the scale
    mutable Scale scale_there_;

    std::shared_ptr<const TrackEvents> events_;
    float volume_ = 1;
};

// Gives a phrase what its parent has, so that it goes on by itself.
void release_from_parent(PhraseInstance& instance);
