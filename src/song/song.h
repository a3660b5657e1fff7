#pragma once

#include "framework/list.h"
#include "framework/string.h"
#include "phrase/pitch/harmony_segment.h"
#include "song/instruments/instrument.h"
#include "song/song_fragment.h"
#include "song/tempo_map.h"

#include <atomic>
#include <bitset>
#include <memory>
#include <mutex>
#include <vector>

class ChordProgression;
class PBuffer;
class PhraseController;
class PhraseInstance;
class Song;
class Track;

// Picks tracks by the kind of their instrument.
struct InstrumentKinds {
    bool midi = false;
    bool sound_font = false;
    bool audio = false;

    static constexpr InstrumentKinds All() { return {.midi = true, .sound_font = true, .audio = true}; }

    bool Has(Instrument::Kind kind) const
    {
        return kind == Instrument::midi ? midi : kind == Instrument::sound_font ? sound_font : audio;
    }

    bool operator==(const InstrumentKinds&) const = default;
};

// Picks the phrases of a track by their marks.
enum class InstanceFilter { all, marked, unmarked };

// What of a song goes into a MIDI file.
struct ExportSettings {
    static constexpr int all_tracks = -1; // that are heard

    int track = all_tracks; // or the index of one, which may be muted
    int from = 0; // the ticks [from, to); times in the file count from the first
    int to = longest_song;
    bool marked_only = false; // of the phrases
};

// Hears of every edit of a song, when it is complete. Called with the song locked, on the thread that edited.
class SongListener {
public:
    virtual ~SongListener() = default;
    virtual void SongChanged(Song& song) = 0;
};

// A composition: a tree of fragments that says which tempo, metre, scale and chord are in force where, and
// the tracks. Whoever uses a song holds a std::shared_ptr to it, also while it plays.
//
// Threads: a song belongs to the threads of the editor, which lock it. The audio thread never touches one; it
// plays what a SongFeed publishes after each edit. To change anything, the phrases on the tracks included:
//
//     SongEdit edit(song);
//     song.Root().tempo = 90;
//     song.MarkTempoChanged();
// Changes are applied lazily: lengths, names, tempo map and notes are updated when somebody asks for them, or
// when the edit ends and the song is being played. So a tree may be built in any order.
class Song {
public:
    Song();
    ~Song();
    Song(const Song&) = delete;
    Song& operator=(const Song&) = delete;

    const PString& Title() const { return title_; }
    void SetTitle(const PString& text); // names the root, too

    PString composer = "Composer Name";
    PString info;

    // When the song was made: the low 32 bits of two clocks.
    struct CreationStamps {
        uint32_t microseconds = 0; // since 1601
        uint32_t seconds = 0; // since 1970
    };
    CreationStamps creation_stamps;

    // Locks the song for somebody who only reads. It may be taken again by who holds it.
    std::recursive_mutex& Mutex() { return mutex_; }

    // Structure

    SongFragment& Root() { return root_; }
    const SongFragment& Root() const { return root_; }

    // Call one of these after changing fragments. MarkStructureChanged covers every change: the voice leading
    // and the notes are renewed, too.
    void MarkStructureChanged();
    void MarkTempoChanged();

    // Applies the marked changes now: removes empty fragments and gives the others their start ticks and
    // names.
    void ApplyPendingChanges();

    // The fragments without children (chord sections, as a rule) in order of time: those below a fragment, or
    // of the whole song.
    TList<SongFragment*> CollectLeaves(SongFragment* below = nullptr);

    // Appends the fragment to the list when it is `node` or lies below it.
    static void FindFragmentInTree(
        SongFragment* fragment, TList<SongFragment*>& list, const SongFragment& node);

    // A part with one line and one chord section. Gives the line; null for a length of 0, which leaves the
    // song empty. Without a scale it is C major.
    SongFragment* CreateDefaultStructure(int length, const Scale* scale);

    // Replaces the sections of a line by a single one. Other fragments than lines stay as they are.
    void SetSingleChildFragment(SongFragment* line, int length);

    // Writes a new chord section over that stretch; the sections there are shortened or removed. What doesn't
    // fit into the line goes on in the next one. Call MarkStructureChanged after the last insertion.
    void InsertFragment(int tick, int length, const SongFragmentContent& content);

    // One section for each chord. Gives the tick behind the last one; 0 when there is nothing to do.
    int InsertChordsAt(int tick, const TList<MyChord*>& chords);

    // Time. Any thread may ask, but for the audio thread: it has a map of its own. Marked changes are applied
    // first, and only then do these wait for the song's lock.

    std::shared_ptr<const TempoMap> GetTempoMap(); // in samples of the process's transport
    int64_t TicksToSamples(int tick) { return GetTempoMap()->TicksToSamples(tick); }
    int SamplesToTicks(int64_t sample) { return GetTempoMap()->SamplesToTicks(sample); }
    int64_t HostPositionToSamples(double beats) { return GetTempoMap()->HostPositionToSamples(beats); }
    float TempoAt(int tick) { return GetTempoMap()->TempoAt(tick); }

    // Harmony

    // One chord for each section, with its notes in the section's scale, and one scale for each run of
    // sections that share it. They stay valid until the song changes.
    const TList<MyChord*>& ChordTrack();
    const TList<Scale*>& ScaleTrack();
    const std::vector<HarmonySegment>& Harmony(); // the same, ready to resolve notes against

    void FillChordProgression(ChordProgression& progression);
    void ApplyProgression(const ChordProgression& progression, SongFragment& fragment);

    // With live_chord on, tracks play the chord of the held notes in place of the written ones. After a
    // change of either call InvalidateAllTracks.
    bool live_chord = false;
    std::bitset<128> held_notes;
    MyChord GetHeldChord() const; // without notes when none is held

    // Tracks

    // Never null. Instances that follow an envelope follow this one, unless their track uses its own.
    std::unique_ptr<PhraseController> global_phrase_envelope;

    const TList<Track*>& Tracks() const { return tracks_; }
    Track* GetTrack(int position) const { return tracks_.ItemAt(position); }
    Track* FindTrackByIndex(int index) const; // null when there is none
    Track* AddTrack(std::unique_ptr<Track> track); // a negative index becomes the next free one
    std::unique_ptr<Track> RemoveTrackByIndex(int index); // unlinks its phrases from all others
    int NextInstanceId() { return ++last_instance_id_; }

    // The lowest channel that no other track with this kind of instrument uses; 15 when all are taken.
    int FindFreeChannel(Instrument::Kind instrument_kind, const Track* except) const;

    void InvalidateAllTracks(); // their notes are rendered anew, and the voice leading is renewed
    void UnlinkInstances(const PhraseInstance* parent, const Track* except);

    // Renders the played notes of every track that has changed. True when there was such a track.
    bool PrepareTracks();
    void RenderAllTracks(); // the notes that the phrase editor shows

    // Renders the events of [from, to) into the tracks' event lists, see Track::GetEventList. Gives the
    // number of events. The last two ranges are cached: asking for one of them again renders nothing and
    // gives 1.
    int RenderRange(int from, int to, InstrumentKinds kinds = InstrumentKinds::All());

    // The phrases that RenderRange takes. After a change of it, or of their marks, call InvalidateAllTracks.
    InstanceFilter instance_filter = InstanceFilter::all;

    // Songs of one phrase, in 4/4. A tempo of 0 is 120, no scale is C major, and no instrument is the
    // library's first. MakePreviewSong plays a copy of the phrase. MakeStructuredPreviewSong plays the phrase
    // itself, which no other song may hold, and has a chord section of C major.

    static std::shared_ptr<Song> MakePreviewSong(const PhraseInstance& phrase, const MyChord* chord,
        float tempo, const Scale* scale, const Instrument* instrument);
    static std::shared_ptr<Song> MakeStructuredPreviewSong(std::shared_ptr<PhraseInstance> phrase,
        float tempo, const Scale* scale, const Instrument* instrument);

    // MIDI files

    // Writes a Standard MIDI File with all that is heard, and sets the export settings to that. 0, or -1:
    // then the file is as it was before. For a part of the song see write_midi_file.
    int ExportMidiFile(const PString& path);

    ExportSettings export_settings;

    // Appends the events of a track chunk: those of the track at that position, or of the one that the export
    // settings name.
    void WriteTrackEvents(int position, PBuffer& file);

    // Playing

    void AddListener(SongListener* listener); // not owned
    void RemoveListener(SongListener* listener);

private:
    friend class SongEdit;
    friend class SongFragment;
    friend class Track;

    int PruneEmptyFragments(SongFragment& fragment);
    void RenumberFragments(SongFragment& fragment);
    SongFragment* FindLineAt(int tick);
    void BuildTempoMap();
    void UpdateChangeMarks();
    void MarkHarmonyChanged();
    void RenderTrack(Track& track);
    bool RenderWaitingInstances();
    bool RenderGhostTracks();
    void RebuildChordTrack();
    void RebuildScaleTrack();

    mutable std::recursive_mutex mutex_;
    int edit_depth_ = 0;
    TList<SongListener*> listeners_;

    PString title_;
    SongFragment root_;
    std::atomic<bool> structure_changed_ = true;
    std::atomic<bool> tempo_changed_ = true;

    std::mutex tempo_map_mutex_; // held only to copy or replace the pointer
    std::shared_ptr<const TempoMap> tempo_map_ = std::make_shared<const TempoMap>();

    bool chord_track_dirty_ = true;
    TObjectList<MyChord*> chord_track_;
    bool scale_track_dirty_ = true;
    TObjectList<Scale*> scale_track_;
    std::vector<HarmonySegment> harmony_; // empty: not made since the last change

    TObjectList<Track*> tracks_;
    int next_track_index_ = 1;
    int last_instance_id_ = 0;

    struct RenderedRange {
        int from = 0;
        int to = 0;
        InstrumentKinds kinds = InstrumentKinds::All();

        bool operator==(const RenderedRange&) const = default;
    };
    RenderedRange rendered_ranges_[2];
    int event_list_index_ = 0; // which of the tracks' two lists is current
};

// Holds a song while it is changed. When the outermost one ends, whoever plays the song gets the new state:
// put one around changes that belong together.
class SongEdit {
public:
    [[nodiscard]] explicit SongEdit(Song& song);
    ~SongEdit();
    SongEdit(const SongEdit&) = delete;
    SongEdit& operator=(const SongEdit&) = delete;

private:
    Song& song_;
};
