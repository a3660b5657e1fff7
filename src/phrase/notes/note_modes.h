#pragma once

#include <algorithm>
#include <cstdint>

// The modes and switches of the operations of PhraseNoteList and NoteList. The enums count as their numbers
// are stored. A to_... function takes any stored number, also one that is not in the list.

// Editing

// Which notes an edit changes. It leaves locked ones alone either way.
enum class Affect { all, selected };

constexpr Affect selected_if(bool selected_only)
{
    return selected_only ? Affect::selected : Affect::all;
}

enum class Insertion {
    add,
    merge, // replaces a note that begins with the new one, or else ends the note before it there
};

enum class Neighbour { next, previous };
enum class LockedGroups { skip, include }; // groups with at least one locked note
enum class EditorDisplay { first, second }; // the phrase editor's two display modes

// Time and rests

struct TimeInsertion {
    bool move_notes_at_position = false; // else what begins right there stays, like what began before
    bool keep_lengths = false; // else notes that sound over the position grow
};

// What becomes of the part of a note that reaches beyond a deleted or silenced span.
enum class Tails { remove, keep };

// Without either, notes that sound into a rest end there, and those that begin in it are removed.
struct RestInsertion {
    bool restart = false; // notes that reach beyond the rest begin again behind it
    bool remove_overlapping = false; // every note that sounds in the rest is removed whole
};

enum class Rests {
    separate, // a group lasts as long as it sounds
    paired, // a rest counts as part of the group before it
};

// Rhythm

enum class QuantizeGrid {
    none = -1,
    quarter,
    eighth,
    sixteenth,
    thirty_second,
    sixty_fourth,
    duplet,
    quarter_triplet,
    eighth_triplet,
    sixteenth_triplet,
    quadruplet,
    quintuplet_5_3,
    quintuplet_5_4,
    septuplet_7_4,
    septuplet_7_6,
};

constexpr QuantizeGrid to_quantize_grid(int stored)
{
    return stored >= 0 && stored <= 13 ? QuantizeGrid(stored) : QuantizeGrid::none;
}

// Which pairs of equal notes become long-short, and whether the first gets one dot or two.
enum class Dotting {
    none,
    quarters,
    eighths,
    sixteenths,
    double_quarters,
    double_eighths,
    double_sixteenths,
    halves,
    double_halves,
};

// How PhraseNoteList::ApplyRhythm plays notes in a rhythm.
struct RhythmApplication {
    bool join_first = false; // repeated notes become one long note before the rhythm cuts them
    bool remove_off_rhythm = false; // else a note that begins within a note of the rhythm stays as it is
    bool keep_levels = false; // else the notes take the rhythm's
};

// How long notes are after NoteList::ApplyRhythm: stretched with the rhythm, no longer than the rhythm's
// note, as they were, or exactly as long as the rhythm's note.
enum class AppliedLengths { proportional, cut, kept, of_rhythm };

constexpr AppliedLengths to_applied_lengths(int stored)
{
    return stored >= 0 && stored <= 3 ? AppliedLengths(stored) : AppliedLengths::kept;
}

// The same for NoteList::MapRhythm.
enum class MappedLengths { proportional, cut, kept };

constexpr MappedLengths to_mapped_lengths(int stored)
{
    return stored >= 0 && stored <= 2 ? MappedLengths(stored) : MappedLengths::kept;
}

// What NoteList::VaryRhythm does to a group.
struct RhythmChange {
    bool lengthen = false; // longer or later; else shorter or earlier
    bool move_onset = false; // its start moves; else its length changes, and all that follows moves
};

// What PhraseNoteList::VaryEvents does, each once and at a random place.
struct EventChanges {
    // Their bits in a stored byte. Any one of a kind turns it on.
    static constexpr uint8_t move_onset_bits = 0x03;
    static constexpr uint8_t add_note_bits = 0x0C;
    static constexpr uint8_t remove_note_bits = 0x30;
    static constexpr uint8_t change_length_bits = 0x40;

    bool move_onset = false;
    bool change_length = false;
    bool add_note = false;
    bool remove_note = false;
};

constexpr EventChanges to_event_changes(uint8_t stored)
{
    return {.move_onset = (stored & EventChanges::move_onset_bits) != 0,
        .change_length = (stored & EventChanges::change_length_bits) != 0,
        .add_note = (stored & EventChanges::add_note_bits) != 0,
        .remove_note = (stored & EventChanges::remove_note_bits) != 0};
}

// What a random offset moves.
enum class NoteTimes { starts, lengths, both };

constexpr NoteTimes to_note_times(int stored)
{
    return stored >= 0 && stored <= 2 ? NoteTimes(stored) : NoteTimes::both;
}

// Slices

// What happens to a note that sounds over a boundary: no slice ends there, the note ends with its slice, or
// it goes on in the next one.
enum class SliceNotes { never, shorten, split };

constexpr SliceNotes to_slice_notes(int stored)
{
    return stored >= 0 && stored <= 2 ? SliceNotes(stored) : SliceNotes::shorten;
}

// Where slices may end: between notes, or at every multiple of a note value.
enum class SliceBoundary {
    between_notes,
    sixteenth,
    eighth,
    three_sixteenths,
    quarter,
    two_quarters,
    three_quarters,
    four_quarters,
    six_quarters,
    eight_quarters,
};

constexpr SliceBoundary to_slice_boundary(int stored)
{
    return SliceBoundary(std::clamp(stored, 0, 9));
}

// A formula is the order in which slices play. Each entry is a slice's index, with these bits.
constexpr int slice_index_mask = 0xFFFF;
constexpr int slice_locked = 1 << 30;
constexpr int slice_muted = 1 << 31;

enum class FormulaMode {
    renew, // draws a new order
    play, // plays the formula as it is
    keep_locked, // draws a new order around the locked entries
};

constexpr FormulaMode to_formula_mode(int stored)
{
    return stored >= 0 && stored <= 2 ? FormulaMode(stored) : FormulaMode::renew;
}

// Melody

// Which of the notes that begin together stays.
enum class Keep { lowest, highest, random };

constexpr Keep to_keep(int stored)
{
    return stored >= 0 && stored <= 2 ? Keep(stored) : Keep::random;
}

// The intervals that a note may move by. A mask's lowest bit allows one step, and so on up to 7 steps or 12
// semitones.
struct AllowedIntervals {
    bool semitones = false;
    int up_mask = 0;
    int down_mask = 0;
};

// On which side of its target a connecting note lies: on that of the note before, on the opposite one, above
// or below. The `around` modes add a second note on the other side of the target.
enum class Connect {
    from_previous,
    from_opposite,
    from_above,
    from_below,
    around_from_previous,
    around_from_opposite,
    around_from_above,
    around_from_below,
};

constexpr Connect to_connect(int stored)
{
    if (stored < 0)
        return stored % 4 == 0 ? Connect::from_previous : Connect::from_below;
    return Connect(stored < 4 ? stored : 4 + stored % 4);
}

// From which side approach notes reach their target: that of the phrase's last note, the opposite one, or
// either. Two random ones lie on both sides.
enum class Approach { from_previous, from_opposite, random };

constexpr Approach to_approach(int stored)
{
    return stored >= 0 && stored <= 2 ? Approach(stored) : Approach::random;
}

// What PhraseNoteList::ApplyMelody does to the notes that sound with a melody note but don't take its pitch.
struct MelodyApplication {
    bool all_notes = false; // they are cut to the melody's rhythm, too
    bool use_accent = false; // with all_notes: they take its level
    bool remove_higher = false; // those above it are removed
};
