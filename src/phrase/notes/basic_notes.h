#pragma once

#include "framework/array.h"

#include <cstdint>

class PBuffer;
struct PhraseNoteEvent;
struct rnd_context;

// A note of the melody engine and of the rhythm commands.
struct BasicNote {
    // Bits of `marks`
    static constexpr int selected = 1;
    static constexpr int locked = 2;

    static constexpr int no_pitch = -1000;

    int start = 0; // in ticks, like the length
    int length = 0;
    int note = 0; // a MIDI note in lists made from phrases, a scale step in the melody editor
    int semitone_offset = 0; // these two belong to scale steps
    int octave_offset = 0;
    float velocity = 0; // 0 to 1
    int index = 0; // its place in the list that it came from
    int marks = 0;

    int End() const { return start + length; }

    // A negative length or no pitch marks a note for removal; the time edits remove what is marked.
    bool IsRemoved() const { return length < 0 || note == no_pitch; }

    bool operator==(const BasicNote&) const = default;
};

// Plain notes over a span of time. An onset is a distinct start; the operations that ask for onsets or groups
// sort the list first.
class NoteList {
public:
    int length = 0;
    TArray<BasicNote> notes;

    bool operator==(const NoteList&) const = default;

    // Notes that begin together, give or take a tolerance
    struct event_info {
        int first_start = 0;
        int gap = 0; // up to the next group, or the list's end
        int max_start = 0;
        int max_end = 0;
        int previous_gap = 0; // of the group before, also when that one was left out
        bool has_locked = false;
        bool is_first = false;
        bool is_last = false;
        bool previous_has_locked = false;
        float mean_velocity = 0;
        TArray<int> note_indices; // in the sorted list, ascending
    };

    // Order and storing. Notes with the same start keep their order. Reading gives 0, or -1 and no change.

    void SortByStart();
    void Write(PBuffer& target) const;
    int Read(PBuffer& source);

    // Every note

    void ShiftStarts(int offset); // what leaves the list on either side is marked for removal
    void Transpose(int steps);
    void Reverse();
    void ScaleIntervals(float factor, int centre = BasicNote::no_pitch); // without one: the first note's
    void SetVelocity(float velocity);
    void LimitLengths(int longest);
    void MakeLegato(); // lengthens or shortens each note up to the next start

    // Cuts the notes that sound at that position in two.
    void SplitAt(int position);

    // Appends repetitions of the notes until there are that many. A period below 1 becomes the end of the
    // last note, up to a whole quarter note. Gives the period.
    int RepeatUntilCount(int count, int period);

    // Time. The list keeps its length; what no longer fits is cut off or removed.

    // Opens time. A note that sounds over the position grows, unless lengths are kept. One that begins right
    // there moves when `at_or_after`, else it grows too.
    void InsertTime(int position, int amount, bool at_or_after, bool keep_lengths);

    // Takes time out, or silences it without moving anything. Notes that begin inside and end after it are
    // removed, or with `keep_tails` begin behind it.
    void DeleteTime(int position, int amount, bool keep_tails);
    void ClearRange(int position, int amount, bool keep_tails);

    // Move an onset, a negative amount to the left; its notes keep their end, and those before it follow.
    // No note is lost, and none gets shorter than 16 ticks.
    void MoveBoundary(int position, int amount); // what begins or ends exactly there
    void AnticipateOnset(int position, int amount); // what begins within 32 ticks
    void DelayOnset(int position, int amount, const TArray<int>& indices); // these notes

    // Onsets, in order

    struct Onset {
        int start = 0;
        int duration = 0; // up to the next one, or to the list's end
        int first = 0; // its notes in the sorted list: from this one
        int end = 0; // up to this one, which is behind the last
    };
    TArray<Onset> GetOnsets();
    TArray<Onset> GetOnsetsWithGap(int shortest); // that last so long and have a note with a pitch
    void CollectIndicesAtStart(int position, TArray<int>& indices) const;

    // The groups that last at least `shortest`. A group reaches `tolerance` ticks beyond its first note.
    TArray<event_info> GroupSimultaneousNotes(int tolerance, int shortest, bool include_locked);

    // Whether no event of the group has the pitch index and octave of event `index`.
    static bool PitchAbsentFromGroup(
        const TArray<PhraseNoteEvent>& events, const event_info& group, int index);

    // Rhythm

    // One small change to a group chosen at random: its onset moves later (`lengthen`) or earlier, or its
    // notes get longer or shorter. An amount of 0 fits the room there is. False when no group allows it.
    // Without a random generator the program's own draws.
    bool VaryRhythm(bool lengthen, bool move_onset, int amount, rnd_context* random);

    // One middle C for each onset, as long as its longest note.
    NoteList ExtractRhythm() const;

    // Moves the k-th group of notes onto the k-th note of the rhythm; further groups stay. Lengths: 0 follow
    // the rhythm in proportion, 1 are cut to it, 2 stay, 3 are the rhythm's.
    NoteList ApplyRhythm(const NoteList& rhythm, int mode) const;

    // Lays all onsets onto those of the rhythm, also when their counts differ. Lengths: 0 in proportion, 1
    // cut to the rhythm's note, 2 stay.
    NoteList MapRhythm(const NoteList& rhythm, int mode) const;

    // For each of the fewer onsets, the index of the one among the more that it goes with.
    static TArray<int> AlignOnsets(const TArray<int>& fewer, const TArray<int>& more);

private:
    void MoveOnset(const TArray<int>& moved, int amount, int earliest_end, int latest_end);
    int RoomAfter(int start, const std::vector<bool>& left_out) const;
    event_info GroupFrom(int first, int tolerance) const;
};
