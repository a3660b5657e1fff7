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
#include <span>

class MidiEventSink;
class PBuffer;
class PhraseController;
class PhraseInstance;
class PhraseTrack;
struct controller_parameters;

// What an instance hands on to its copies. Times are in ticks.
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

    // Of resolved notes; without any the lowest is above the highest
    struct NoteRange {
        int16_t highest = 0;
        int16_t lowest = 256;

        void Widen(int note); // what is far from all that can be heard doesn't count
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
    int transposition_mode = Transposition::sorted_inversions;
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
// An instance with a parent plays what that one made. The root of the chain of parents says how long all of
// them are.
class PhraseInstance : public PhraseInstanceContent {
public:
    PhraseInstance();
    explicit PhraseInstance(const PhraseDef& definition);
    PhraseInstance(const PhraseInstance& source, bool with_history = true);
    PhraseInstance& operator=(const PhraseInstance& source); // keeps what belongs to this instance alone
    ~PhraseInstance();

    // What belongs to this instance alone

    int id = 0; // within its song, given by the track; stored instances find their parents by it
    int parent_id = 0;
    int tag = 0; // stored with the instance
    bool inherit_definition_notes = false; // from the parent, in place of its events
    int placed_position = 0; // where the track put it
    const PhraseDef* source_def = nullptr; // of a container, that this was made from; only to be compared
    bool marked = false; // selected as a whole
    bool needs_track_variations = true; // Generate sets it, the track clears it when they have run
    int rendered_start = 0; // what the events cover: see UpdateExtent
    int rendered_end = 0;
    PhraseNoteList baked_events; // these two the track captured after resolving them
    PhraseNoteList baked_events_alt;

    // Earlier definitions of a generated phrase. The lock guards them: instances are copied and stored while
    // others change them.

    TArray<DeepPtr<PhraseDef>> history;
    int history_index = 0;
    mutable std::mutex history_lock;
    void ClearHistory();

    // Lengths and lists

    int GetRootLength(); // a length of 0 takes that of the definition first
    void CopyDefinitionNotes() { editor_notes = def.notes; }
    void CropToNotes(bool keep_position); // editor_notes; else to whole quarter notes around them
    void SetAnticipationOffsets(); // definition notes just before a beat count as played early
    void FreezeFrom(const PhraseInstance& source); // becomes a plain phrase of what was captured there

    // Widens the two by the notes of that list; 255 = not set yet.
    void MergePitchRange(bool of_editor_notes, int& lowest, int& highest);

    // Rendering. Without a context it is what the track says, or C major for a phrase that stands alone.

    void Generate(const controller_parameters* context = nullptr);
    void GenerateWithParents(const controller_parameters* context = nullptr); // editor_notes
    void ApplyControllers(const controller_parameters& context); // but those that run last

    // Gives the notes that nominally begin in the span, from a tick of the instance on, their MIDI notes.
    // Without a chord it is C major, without a scale nothing happens. `beyond_chord`: note_chord_only notes
    // sound too.
    struct Resolving {
        bool of_editor_notes = false;
        bool beyond_chord = false;
    };
    void ResolveNotes(
        int from, int span, const MyChord* in_chord, const Scale* in_scale, Resolving how = {false, false});

    // The same for the whole phrase: each note takes the harmony in which it nominally begins.
    void ResolveNotes(std::span<const HarmonySegment> harmony, bool of_editor_notes = false);

    // Octave copies of chord notes, where the chord's voicing offers them. The notes are resolved.
    void AddVoicingAlternatives(std::span<const HarmonySegment> harmony);

    // Resolves the notes again, with each chord where it lies nearest to the first one. Does what
    // voice_leading_mode says with melody notes outside the scale.
    void ApplyVoiceLeading(std::span<const HarmonySegment> harmony);

    // Names the pitches of the definition's notes in another way: they go on sounding as they do. It ends the
    // transposition. Notes just before a beat now count as played early.
    void ChangePitchKind(PitchKind pitch_kind, std::span<const HarmonySegment> harmony);

    // Playing

    // To be called whenever `events` changed: brings them in order, finds out what they cover, and prepares
    // playing them.
    void UpdateExtent();

    int AccentVelocity(uint8_t level) const; // as the track's "Expression" has it

    // What happens from one tick of the song up to another. Notes and key switches that began before end
    // here.
    void EmitEvents(int from, int to, MidiEventSink& sink);

    // Automatic transposition: moves the phrase until it lies best, and tells the track when that changed
    // something.

    void SetTransposition(int amount, int mode); // 128 and above: stays; a negative mode, too
    int FitHighestNote(float target_pitch, int mode); // gives the amount; 0 without a track
    void FitAveragePitch(float target_pitch, const MyChord* in_chord, const Scale* in_scale);
    void MatchPitchesTo(PhraseInstance& previous, const MyChord* in_chord, const Scale* in_scale);
    void FollowParameterCurve(const PhraseController& envelope); // becomes its first parameter's melody

    // As FitHighestNote for a part of the phrase, but changes nothing.
    int FitHighestNoteInWindow(float target_pitch, int from, int span) const;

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
