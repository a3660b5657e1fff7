#pragma once

#include "framework/array.h"
#include "framework/deep_ptr.h"
#include "framework/list.h"
#include "phrase/instance/phrase_def.h"
#include "phrase/notes/note_list.h"
#include "phrase/pitch/drum_map.h"
#include "phrase/pitch/harmony_segment.h"
#include "phrase/pitch/pitch_reference.h"
#include "phrase/pitch/pitch_resolution.h"

#include <cstdint>
#include <mutex>
#include <optional>
#include <span>

class MidiEventSink;
class PBuffer;
class PhraseController;
class PhraseInstance;
class PhraseTrack;
struct controller_parameters;

// The part of a PhraseInstance that is copied with it: its definition, place, notes, variations and harmony
// settings. Times are in ticks.
struct PhraseInstanceContent {
    enum Kind { plain_kind = 3, edited_kind = 6 };
    enum VoiceLeading { no_voice_leading, nearest_scale_tone, scale_tone_above, scale_tone_below };
    enum VoicingSource { own_voicing, chord_voicing, track_voicing };
    enum AutoTransposition { // after the phrase before, or by an envelope that the user draws
        no_auto_transposition = 0,
        match_previous = 1,
        match_average_of_previous = 2,
        highest_note_on_envelope = 128,
        average_on_envelope = 129,
        follow_envelope = 130,
    };

    // How the track voices the chord that it picks for the instance
    struct Voicing {
        enum Kind { plain, for_guitar }; // any other: as the text says
        int kind = plain;
        int source = track_voicing; // whose setting it is; with chord_voicing the chord keeps its own
        bool compile_only = false; // see MyChord::SetVoicingTextCompileOnly
        PString text{};
    };

    // The highest and lowest resolved MIDI note. Without notes, `lowest` is above `highest`.
    struct NoteRange {
        int16_t highest = 0;
        int16_t lowest = 256;

        void Widen(int note); // ignores notes far outside the MIDI range
    };

    int kind = plain_kind;
    PhraseDef def;
    int position = 0; // in the song
    int length = 1024; // 0 = the definition's

    // Notes, counted from the position

    PhraseNoteList events;
    PhraseNoteList editor_notes; // what the phrase editor shows
    PhraseNoteList mapping_notes; // what a "Rhythm Mapper" lays onto its rhythm
    NoteRange events_range;
    NoteRange editor_range;

    TArray<DeepPtr<PhraseController>> controllers; // variations, applied in this order

    // Harmony

    int voice_leading_mode = no_voice_leading;
    int transposition = 0; // these two make a Transposition
    Transposition::Mode transposition_mode = Transposition::sorted_inversions;
    int auto_transpose_mode = no_auto_transposition; // how the track chooses the transposition
    Voicing voicing;
    bool use_own_chord = false; // in place of the song's, like the scale
    bool use_own_scale = false;
    MyChord chord;
    Scale scale;

    // Playing

    bool muted = false;
    Articulation first_articulation; // sent before the first note
    int articulation_source[3] = {}; // names the library item that it was taken from

    PhraseInstance* parent = nullptr; // not owned, like the track
    PhraseTrack* track = nullptr;
    int stored_word = 0; // means nothing to us, but is stored
};

// A phrase at its place: a definition of its own, the notes that were made of it, and the variations that
// change them. It lies on a track or stands alone.
//
// Rendering goes in steps: Generate fills `events`, ApplyControllers changes them, ResolveNotes gives them
// their MIDI notes, UpdateExtent ends it, and EmitEvents plays them.
//
// An instance with a parent plays the parent's notes, and is as long as the topmost of its parents.
class PhraseInstance : public PhraseInstanceContent {
public:
    // Which of an instance's two lists of notes a call works on
    enum class List { events, editor_notes };

    // Whether a copy gets the earlier definitions too
    enum class History { copied, left_out };

    PhraseInstance();
    explicit PhraseInstance(const PhraseDef& definition);
    PhraseInstance(const PhraseInstance& source, History with_history = History::copied);
    PhraseInstance& operator=(const PhraseInstance& source); // keeps what belongs to this instance alone
    ~PhraseInstance();

    // What belongs to this instance alone

    int id = 0; // within its song, given by the track; stored instances find their parents by it
    int parent_id = 0;
    int tag = 0; // stored with the instance
    bool inherit_definition_notes = false; // from the parent, in place of its events
    int placed_position = 0; // where the track put it
    bool marked = false; // selected as a whole
    bool needs_track_variations = true; // Generate sets it, the track clears it when they have run
    int rendered_start = 0; // what the events cover: see UpdateExtent
    int rendered_end = 0;
    PhraseNoteList baked_events; // these two: copies of the resolved events, made by the track
    PhraseNoteList baked_events_alt;

    // Earlier definitions of a generated phrase. The lock guards them: instances are copied and stored while
    // others change them.

    TArray<DeepPtr<PhraseDef>> history;
    int history_index = 0;
    mutable std::mutex history_lock;
    void ClearHistory();

    void DeleteControllers(); // all its variations

    // Lengths and lists

    int GetRootLength(); // the length of the topmost parent; one of 0 is set to its definition's first
    void CopyDefinitionNotes() { editor_notes = def.notes; }
    void SetAnticipationOffsets(); // definition notes just before a beat count as played early

    // Gives the phrase the length of its editor_notes.
    enum class Crop {
        keep_position,
        to_quarter_notes, // first cuts the silence before and behind them, in whole quarter notes
    };
    void CropToNotes(Crop crop);

    // Becomes a phrase without generator or parent whose stored notes are the source's baked events.
    void FreezeFrom(const PhraseInstance& source);

    // Widens `lowest` and `highest` to take in the resolved notes of the list. Start both at no_pitch_yet.
    static constexpr int no_pitch_yet = 255;
    void MergePitchRange(List list, int& lowest, int& highest);

    // Rendering. Without a context it is what the track says, or C major for a phrase that stands alone.

    void Generate(const controller_parameters* context = nullptr);
    void GenerateWithParents(const controller_parameters* context = nullptr); // editor_notes
    void ApplyControllers(const controller_parameters& context); // but those that run last

    // Resolves the notes that nominally begin within `span` ticks from tick `from` of the instance: each gets
    // its MIDI note in this chord and scale. A null chord is C major; with a null scale nothing happens.
    struct Resolving {
        List list = List::events;
        bool beyond_chord = false; // note_chord_only notes that the chord lacks sound too
    };
    void ResolveNotes(int from, int span, const MyChord* in_chord, const Scale* in_scale,
        Resolving how = {List::events, false});

    // The same for the whole phrase: each note takes the harmony in which it nominally begins.
    void ResolveNotes(std::span<const HarmonySegment> harmony, List list = List::events);

    // Doubles chord notes in the other octaves that the chord's voicing offers. Resolve the notes first.
    void AddVoicingAlternatives(std::span<const HarmonySegment> harmony);

    // Resolves the notes again, with each chord in the inversion that lies nearest to the first chord, and
    // moves melody notes into the scale as voice_leading_mode says.
    void ApplyVoiceLeading(std::span<const HarmonySegment> harmony);

    // Turns the definition's notes into chord tones, scale degrees or another kind, without changing how they
    // sound in this harmony. The transposition becomes 0, and notes just before a beat count as played early.
    void ChangePitchKind(PitchKind pitch_kind, std::span<const HarmonySegment> harmony);

    // Playing

    // To be called whenever `events` or `position` changed: brings the events in order, finds out what they
    // cover, and prepares playing them.
    void UpdateExtent();

    int AccentVelocity(uint8_t level) const; // the MIDI velocity, by the track's "Expression"

    // Sends the MIDI messages from one tick of the song up to another, with the ends of notes and key
    // switches that began earlier.
    void EmitEvents(int from, int to, MidiEventSink& sink);

    // Transposing. A change has the track render again. Without a mode the instance keeps its own.

    // An amount of keep_transposition or more changes only the mode.
    static constexpr int keep_transposition = 128;
    void SetTransposition(int amount, std::optional<Transposition::Mode> mode = {});

    // Transposes so that the highest note lies nearest to the target. Gives the amount; 0 without a track.
    int FitHighestNote(float target_pitch, std::optional<Transposition::Mode> mode = {});

    // The amount that would do so for a part of the phrase. Changes nothing.
    int FitHighestNoteInWindow(float target_pitch, int from, int span) const;

    // Transposes so that the average of the notes lies nearest to the target.
    void FitAveragePitch(float target_pitch, const MyChord* in_chord, const Scale* in_scale);

    // Transposes so that the first notes lie nearest to the last notes of the previous phrase.
    void MatchPitchesTo(PhraseInstance& previous, const MyChord* in_chord, const Scale* in_scale);

    // Keeps the rhythm, and takes the pitches from the curve of the envelope's first parameter.
    void FollowParameterCurve(const PhraseController& envelope);

    // Drums keep their meaning when the track changes to another map: first list what is used, then convert.

    TArray<drumpreset> used_drums;
    void ListUsedDrums(const drummap* map); // null = none
    void ConvertForNewDrumMap(const drummap& map);

    // Storing. Reading gives 0, or -1 and no change.

    void Write(PBuffer& target) const;
    int Read(PBuffer& source);

private:
    int reach_ = -1; // ticks for which an event may go on sending; -1 = not known
};
