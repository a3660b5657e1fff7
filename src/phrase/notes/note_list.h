#pragma once

#include "framework/array.h"
#include "phrase/notes/basic_notes.h"
#include "phrase/notes/note_event.h"

class BeatTiming;
class ChordProgression;
class PBuffer;
class Scale;
struct rnd_context;

// A phrase: notes over a length in ticks, in order of start, and everything that can be done to them.
//
// Words used below:
// - a note's nominal position is where it belongs on the grid: its start without its timing offset;
// - locked notes are never touched by what takes `selected_only`, and when that is set those that aren't
//   selected neither; all other operations change any note;
// - a group is what begins together, within a tolerance in ticks, and a gap goes from one start to the next;
// - free slots are places that Insert may fill. They live within one operation: RemoveFreeSlots ends it;
// - where a random generator is asked for, null is the program's own.
class PhraseNoteList {
public:
    int length = 0;
    TArray<PhraseNoteEvent> events;

    // Making and storing

    static PhraseNoteList MakeEighthNotes(); // a bar of 4/4 of them, all middle C
    void ClearEvents(int new_length = -1); // negative: the length stays
    void Write(PBuffer& target) const;
    int Read(PBuffer& source); // 0, or -1 and no change

    // The notes of the melody engine. What is made of them is absolute and knows nothing else; when only
    // times have changed there, SetTimes brings them back. It removes the notes that are gone there.
    NoteList ToBasicNotes() const;
    void FromBasicNotes(const NoteList& notes);
    void SetTimes(const NoteList& notes);

    // Inserting. The list is in order of start, and a note goes behind those that begin with it.

    bool SortByStart(); // false: it was in order already

    // Gives the index. Merging replaces a note that begins with it and cuts the one before.
    int Insert(PhraseNoteEvent event, bool merge = false);
    void InsertAll(TArray<PhraseNoteEvent> added); // as Insert for each, but fills no free slots

    // Notes of the same pitch end where the next one begins. -1: one began less than 32 ticks before.
    int InsertLegato(PhraseNoteEvent event);

    // Moved by the offset, up to the first that begins at the limit or later; negative: all.
    void InsertEventsFrom(const TArray<PhraseNoteEvent>& source, int offset, int limit = -1);
    void PasteShifted(const PhraseNoteList& other, int offset); // up to the list's end; selects just these

    int Append(PhraseNoteEvent event); // at the end, whatever its start, like the next two
    void AppendEventsFrom(const TArray<PhraseNoteEvent>& source);
    void AppendCopiesWithPitch(const TArray<int>& indices, const PhraseNoteList& source, int midi_note);
    void DuplicateSelected(); // in place; one of each pair stays selected

    // Removing

    void RemoveAtIndices(const TArray<int>& indices); // sorts, too
    void RemoveFrom(int position); // what begins there or later
    void RemoveShortNotes(int shortest, bool selected_only);
    void RemoveDuplicates(); // of equal notes the shortest stays; a note ends where its pitch begins anew
    void RemoveInvalidNotes(); // whose resolved note isn't 0 to 127
    void RemoveNegativeLengths();
    void RemoveMarked(); // note_to_delete
    void FreeRange(int from, int to); // makes free slots of what begins there
    void RemoveFreeSlots();

    // Asking

    bool HasSelection() const;
    bool HasAbsoluteNotes() const;
    bool HasGridPosition(int position) const; // a nominal position
    bool IsMonophonic() const;
    bool IsInsideAnyNote(int position) const; // a note sounds over it
    bool IsOverlapped(int index) const; // by another note, in time
    int GetHighestNote() const; // resolved; 0 without notes, like the next one
    int GetHighestNoteIn(int from, int span) const;
    int GetSmallestStartGap() const; // 10000000 when nothing begins apart
    int LastNoteEnd() const; // -10000000 without valid notes

    // Finding. -1 is no note. What collects appends to the list of indices.

    struct note_start {
        int start = 0;
        int duration = 0; // up to the next group, or the list's end
        TArray<int> events;
    };
    struct FirstAndLast {
        int first = -1; // the earliest start
        int last = -1; // the latest end
    };

    int IndexOfStart(int position) const;
    int NextEventAt(int position) const; // the earliest that begins there or later
    FirstAndLast FindFirstAndLast() const;
    FirstAndLast FindFirstAndLastSelected() const; // without locked ones

    void CollectNthOnset(int onset, TArray<int>& indices) const; // from 0, or back from the last, -1
    void CollectAtOnset(int position, TArray<int>& indices) const; // a nominal position
    void CollectStartsNear(int position, int tolerance, TArray<int>& indices) const;
    void CollectEndsNear(int position, int tolerance, TArray<int>& indices) const;
    void CollectInside(int from, int to, TArray<int>& indices) const;
    void CollectShortest(TArray<int>& indices) const; // all that are equally short
    void CollectLongest(TArray<int>& indices) const;

    // By nominal position, from the first tick up to the second; overlapping is also what sounds at the
    // first. Both give the latest end of what begins there, or 0.
    int CollectStartingIn(int from, int to, TArray<int>& indices) const;
    int CollectOverlapping(int from, int to, TArray<int>& indices) const;

    // Nominal onsets that have a resolved note and last long enough; both sort the list.
    int CountOnsets(int shortest_gap);
    note_start GetOnsetGroup(int onset, int shortest_gap); // a duration of 0 when there is none

    TArray<note_start> GroupByStart() const; // within 15 ticks
    TArray<NoteList::event_info> GroupNotes(int tolerance) const;

    // Grid and rhythm

    // By `amount` of the way (1 = onto it). Notes that belong to the end of the phrase stay. Grids: 0 to 4
    // are 1/4 to 1/64, then duplets, triplets (1/4, 1/8, 1/16), quadruplets, quintuplets 5:3 and 5:4,
    // septuplets 7:4 and 7:6.
    void QuantizeStarts(int grid_index, float amount, bool selected_only);
    void SetTimingOffsets(int tolerance); // from the eighth note that each was played near; 0 = 24 ticks
    void ChangeGroove(const BeatTiming& previous, const BeatTiming& groove);
    void DotPairs(int feel); // makes pairs of equal notes long-short; 1 to 8

    PhraseNoteList ExtractRhythm(int tolerance) const; // one middle C for each group
    void ApplyRhythm(const PhraseNoteList& rhythm, bool join_first, bool remove_off_rhythm, bool keep_levels);
    PhraseNoteList Rerhythmize(int changes, rnd_context* random) const; // moves groups on the grid

    // Lengths

    void SetLengths(int ticks, bool selected_only);
    void AddToLengths(int ticks, bool selected_only); // not below 32
    void SetFixedLengths(int ticks); // up to the next start and the list's end
    void SetLengthsToNextStart();
    void TrimToNextStart(); // shortens only
    void RandomizeLengths(int grid, rnd_context* random); // within the gap to the next start

    void JoinSamePitch(int tolerance); // notes that follow each other closely
    void JoinSamePitchExcept(const TArray<int>& boundaries, int tolerance); // what begins there stays apart
    void MergeSameNoteOverlaps(); // into the first, up to the earliest end

    // A MIDI note sounds once at a time: it ends where it begins anew, and of those that begin together only
    // the shortest sounds. The others become unplaceable. The list is in order of start.
    void SilenceOverlaps();

    // Two tools for one note, which leave locked ones as they are.

    void JoinWithNeighbour(int index, bool toward_previous); // the nearest of the same resolved note
    int SplitEventAt(int index, int position); // gives the second part, or -1 when the note isn't there

    // Time and rests. The list's length stays, but for CropToEvents.

    void InsertTime(int position, int amount);
    void DeleteTime(int position, int amount);
    void InsertRest(int position, int ticks, bool restart, bool remove_overlapping); // restart: behind it
    void CutAtPosition(int position); // nothing sounds from there on
    void ClipBeforeZero();
    void ClipToLength(); // also resolves overlaps of the same note and removes what has no valid one
    bool ClipToRange(int end); // by nominal position; 0 = the list's length; whether anything changed
    int CropToEvents(); // to whole quarter notes around the notes; gives how far they moved to the left

    // Reshaping the whole phrase

    void RepeatOrTruncate(int old_length, int new_length); // the caller sets the list's length
    void ScaleTimes(int from_length, int to_length);
    void RotateBy(int amount, int rotated_length, int grid); // what leaves on one side comes in on the other
    void MirrorTimes(bool selected_only);

    // One note at a time: the lowest (mode 0), the highest (1) or any (2). Nothing sounds from `cut` on,
    // unless that is negative.
    void MakeMonophonic(int mode, int cut, rnd_context* random);

    // Fills `target_length` with repetitions. Each byte of `variations` says how one of four variants
    // differs, each hexadecimal digit of `pattern`, from the lowest, which one comes next: 1 the phrase
    // itself, 2 to 5 a variant. The random state stays, so that the same comes out again; one that is all
    // zero is seeded.
    void RepeatWithVariations(
        int period, int target_length, uint32_t variations, uint32_t pattern, rnd_context& random);

    // Small changes of the rhythm. Bits: 0x03 moves an onset, 0x40 changes a length, 0x0C adds a note, 0x30
    // removes one.
    void VaryEvents(uint8_t variation, rnd_context& random);

    // Slices

    enum class SliceNotes { never, shorten, split }; // what happens to notes that sound over a boundary
    struct SliceOptions {
        int slice_count = 0; // at most
        int boundary = 0; // 0 = between notes, 1 to 9 = every 1/16, 1/8, 3/16, 1/4, 2/4, 3/4, 4/4, 6/4, 8/4
        int reorderings = 0;
        SliceNotes notes = SliceNotes::never;
        int phrase_length = 0;
        int formula_mode = 0; // 0 makes a new order, 1 plays the formula, 2 keeps its locked slices
        float repeat = 0; // these two are parts of all slices
        float silence = 0;
    };

    // Cuts the phrase into slices and plays them in another order. Both give the number of slices before any
    // were merged. The formula holds one slice index each, with bit 31 for muted and bit 30 for locked.
    int SliceEvents(
        const SliceOptions& options, rnd_context* random, TArray<int>& formula, PhraseNoteList& result) const;

    // Only swaps slices. Those with locked notes keep their place in the order, but move in time when slices
    // of other lengths are swapped around them. The boundary is in ticks, 0 = between notes. 0 when there is
    // nothing to swap: the result is then a copy.
    int SliceEvents2(int slice_count, int boundary, int swaps, SliceNotes notes, int phrase_length,
        PhraseNoteList& result) const;

    struct notes_and_rests_event_info {
        int start = 0;
        int duration = 0;
        int latest_start = 0;
        int latest_end = 0;
        int previous_duration = 0;
        bool locked = false;
        bool first = false;
        bool last = false;
        bool previous_locked = false;
        float level = 0;
        TArray<int> events;
    };

    // The groups, and the lengths of the rests between them; paired, a rest belongs to the group before it.
    TArray<notes_and_rests_event_info> BuildNotesAndRestsInfo(bool pair, int tolerance, TArray<int>& rests);

    // Pitch. Steps are degrees, chord tones or semitones, whatever a note's pitch counts.

    void SetAbsoluteMiddleC(); // a plain rhythm: one note for each start
    void ConvertToScaleDegrees(const Scale* scale); // what is absolute
    void ConvertToAbsoluteNotes(const Scale* scale, const ChordProgression& chords);
    void ShiftPitchIndex(int steps, bool selected_only);
    void MirrorPitches(bool selected_only);
    void CloseIndexGaps();
    void ScaleContour(int pivot, float factor, bool selected_only);
    bool FlattenContourStep(bool selected_only); // peaks down, valleys up; whether anything changed
    void KeepTopNotePerGroup(int tolerance, bool selected_only); // beside a locked note none stays
    void RandomStepTranspose(int groups, int tolerance, bool selected_only); // of those that repeat

    // Moves that many random notes, 0 = all, each by one of the intervals that the masks allow. The lowest
    // bit allows one step or semitone, and so on up to 7 steps or 12 semitones.
    void RandomIntervalTranspose(int notes, bool semitones, int up_mask, int down_mask, bool selected_only);

    // Levels

    void SetLevels(int level, bool selected_only);
    void AdjustLevels(int change, int lowest, bool selected_only);
    void ScaleLevels(float factor);
    void ResetVelocities(); // the factors, to 1
    void AccentByPosition(int period, int tolerance, int on_level, int off_level, bool selected_only);
    void AccentByGroup(int every, int tolerance, int on_level, int off_level, bool selected_only);
    void RandomizeLevels(float spread, bool selected_only);
    void RandomizeGroupLevels(float spread, int tolerance, bool selected_only);

    // Locks and selection

    void SetMarkAll(bool selected_only); // locks
    void ClearMarkAll(bool selected_only);
    void SetMarkOnUnflagged(); // locks what isn't selected
    void ClearMarkOnUnflagged();
    void SelectAll();
    bool DeselectAll(); // whether anything was selected
    void ClearEditorLayers(int display_mode);

    // Changes with an ear

    // Three amounts in percent. Null: the same phrase is always changed alike.
    void Humanize(float position, float note_length, float level, rnd_context* random);

    // Moves starts (mode 0), lengths (1) or both (2) by up to that many ticks, each note or each group.
    void OffsetRandomly(float ticks, int mode, int shortest, bool selected_only, rnd_context* random);
    void OffsetGroupsRandomly(float ticks, int mode, int tolerance, bool selected_only, rnd_context* random);

    void AddRandomNote(rnd_context* random); // in the largest gap

    // Leads to up to `count` notes with a short one before them, a step beside them: on the side of the note
    // before (mode 0) or the other one (1), above (2) or below (3). Modes 4 to 7 are the same with a second
    // one on the other side. Whether there was room for any.
    bool InsertConnectingNotes(int count, int mode, int note_length, rnd_context* random);

    // Ends the phrase with one (type 1) or two notes that lead to the target note.
    bool AddApproachNotes(
        int type, int mode, int note_length, rnd_context* random, int target_note, const Scale& scale);

    // Gives the notes the pitches of a melody that sounds at the same time.
    void ApplyMelody(const PhraseNoteList& melody, bool all_notes, bool use_accent, bool remove_higher);

    // Becomes the melody, played on the rhythm.
    void ApplyShape(const PhraseNoteList& melody, const PhraseNoteList& rhythm);

private:
    template <typename Visit> void ForEachOnset(int shortest_gap, Visit visit) const;
};
