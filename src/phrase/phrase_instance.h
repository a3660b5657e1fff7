#pragma once

#include "framework/array.h"
#include "framework/deep_ptr.h"
#include "framework/list.h"
#include "music/chord.h"
#include "music/scale.h"
#include "phrase/note_list.h"
#include "phrase/phrase_def.h"
#include "phrase/pitch_resolution.h"

#include <cstdint>
#include <mutex>

class MidiEventSink;
class PBuffer;
class PhraseController;
class PhraseTrack;
struct controller_parameters;
struct drummap;

// A phrase at its place: a definition of its own, the notes that were made of it, and the variations that
// change them. It lies on a track or stands alone.
//
// Rendering goes in steps: Generate fills `events`, ApplyControllers changes them, ResolveNotes gives them
// their MIDI notes, and EmitEvents plays them.
//
// An instance with a parent plays what that one made. The root of the chain of parents says how long all of
// them are.
class PhraseInstance {
public:
    enum Kind { plain_kind = 3, edited_kind = 6 };
    enum VoiceLeading { no_voice_leading, nearest_scale_tone, scale_tone_above, scale_tone_below };
    enum VoicingSource { own_voicing, chord_voicing, track_voicing };

    // Which harmony, and how, the chord of an instance is voiced: 0 plainly, 1 for a guitar, else as the text
    // says.
    struct Voicing {
        int kind = 0;
        int source = track_voicing;
        PString text;
        int compile_only = 0; // see MyChord::SetVoicingTextCompileOnly
    };

    // The lowest and highest resolved note; none when the lowest is above the highest
    struct NoteRange {
        int16_t highest = 0;
        int16_t lowest = 256;
    };

    PhraseInstance();
    explicit PhraseInstance(const PhraseDef& definition);

    // What belongs to the one instance isn't copied: its id, tag and links, and what was captured from it.
    PhraseInstance(const PhraseInstance& source, bool with_history = true);
    PhraseInstance& operator=(const PhraseInstance& source);
    ~PhraseInstance();

    int kind = plain_kind;
    int tag = 0; // stored with the instance
    PhraseDef def;

    // Place, in ticks

    int position = 0; // in the song
    int length = 1024; // 0 = the definition's
    int rendered_start = 0; // what the events cover: see UpdateExtent
    int rendered_end = 0;

    // Notes, counted from the position

    PhraseNoteList events;
    PhraseNoteList editor_notes; // what the phrase editor shows
    PhraseNoteList mapping_notes; // what a "Rhythm Mapper" lays onto its rhythm
    PhraseNoteList baked_events; // these two the track captured after resolving them
    PhraseNoteList baked_events_alt;
    NoteRange events_range;
    NoteRange editor_range;

    // Variations, applied in this order

    TArray<DeepPtr<PhraseController>> controllers;

    // Harmony

    int voice_leading_mode = no_voice_leading;
    int transposition = 0; // these two make a Transposition
    int transposition_mode = Transposition::sorted_inversions;
    int auto_transpose_mode = 0; // how the track chooses the transposition
    Voicing voicing;
    bool use_own_chord = false; // in place of the song's, like the scale
    bool use_own_scale = false;
    MyChord chord;
    Scale scale;

    // Playing

    bool muted = false;
    Articulation first_articulation; // sent before the first note
    int articulation_source[3] = {}; // the library item that it was taken from
    PString used_drums; // see ListUsedDrums

    // Links: none is owned, and ids are how stored instances find each other again

    int id = 0; // given by the track, like the next two
    PhraseTrack* track = nullptr;
    int placed_position = 0;
    PhraseInstance* parent = nullptr;
    int parent_id = 0;
    bool inherit_definition_notes = false; // from the parent, in place of its events
    const PhraseDef* source_def = nullptr; // of a container, that this one was made from; only compared
    int stored_word = 0; // means nothing to us, but is stored

    // Earlier definitions of a generated phrase

    TArray<DeepPtr<PhraseDef>> history; // guarded by history_lock
    int history_index = 0;
    mutable std::mutex history_lock;
    void ClearHistory();

    // Lengths and lists

    int GetRootLength(); // a length of 0 takes that of the definition first
    void UpdateExtent();
    void CopyDefinitionNotes(); // to editor_notes
    void CropToNotes(bool keep_position); // editor_notes; else to whole quarter notes around them
    void SetAnticipationOffsets(); // definition notes just before a beat count as played early
    void FreezeFrom(const PhraseInstance& source); // becomes a plain phrase of what was captured there

    // Widens the two by the notes of that list; 255 = not set yet.
    void MergePitchRange(bool of_editor_notes, int& lowest, int& highest);

    // Rendering

    void Generate(const controller_parameters* context); // null = what the track says, or C major
    void GenerateWithParents(const controller_parameters* context); // editor_notes
    void ApplyControllers(const controller_parameters& context);

    // Gives the notes that nominally begin in the span, from a tick of the instance on, their MIDI notes.
    // Without a chord it is C major, without a scale nothing happens. `beyond_chord`: note_chord_only notes
    // sound too.
    struct Resolving {
        bool of_editor_notes = false;
        bool beyond_chord = false;
    };
    void ResolveNotes(int from, int span, const MyChord* in_chord, const Scale* in_scale, Resolving how);

    void AddVoicingAlternatives(const MyChord& in_chord); // octave copies of chord notes
    void ApplyVoiceLeading(
        int from, int span, const MyChord* in_chord, const Scale* in_scale, const MyChord* previous);

    // Playing

    int AccentVelocity(uint8_t level) const; // as the track's "Expression" has it
    void EmitEvents(int from, int to, MidiEventSink& sink); // ticks of the song, without the last

    // Automatic transposition: each stores what it finds, but for FitHighestNoteInWindow, which only gives
    // it.

    void SetTransposition(int amount, int mode); // 128 and above: stays; a negative mode, too
    int FitHighestNoteInWindow(float target_pitch, int from, int span);
    int FitHighestNote(float target_pitch, int mode);
    void FitAveragePitch(float target_pitch, const MyChord* in_chord, const Scale* in_scale);
    void MatchPitchesTo(const PhraseInstance& other, const MyChord* in_chord, const Scale* in_scale);
    void FollowParameterCurve(const PhraseController& envelope);

    // Drums keep their meaning when the track changes to another map: first list what is used, then convert.

    void ListUsedDrums(drummap* map);
    void ConvertForNewDrumMap(const drummap& map);

    // Storing. Reading gives 0, or -1 and no change.

    void Write(PBuffer& target) const;
    int Read(PBuffer& source);
};
