#pragma once

#include "framework/list.h"
#include "framework/string.h"
#include "music/chords/chord.h"
#include "music/scales/scale.h"
#include "music/ticks.h"

#include <cstdint>
#include <memory>
#include <optional>

class Song;

// Over which stretches the chords of a song are voiced so that each one moves least from the one before.
enum class ChordVoiceLeading {
    not_set = -1, // of fragments that were never told
    off = 0, // the chords have their own octaves and voicings
    across_song = 1,
    within_parts = 2, // the first chord of each part stays as it is
    within_lines = 3, // and so does the first of each line
};

// What the user gives a fragment. What is not set is inherited from the fragments around it.
struct SongFragmentContent {
    static constexpr float follow_host_tempo = -2;
    static constexpr TimeSignature follow_host_signature{0, 255};

    PString name; // of a placeholder it begins with "." or "/"
    PString text; // a free label
    PString comment;
    uint32_t colour = 0; // ARGB; 0 = not chosen yet
    bool selected = false;

    float tempo = 0; // quarter notes per minute; 0 and -1 are none
    TimeSignature time_signature;
    Scale scale; // one named "Auto" follows the chord
    MyChord chord;
    std::optional<ChordNaming> chord_spelling; // notes or degrees
};

// A stretch of a song. The song's structure is a tree of them: the root holds parts, these hold lines, and
// those hold chord sections. A fragment with children is as long as they are together; a placeholder has
// none, and keeps its length.
//
// Change them within a SongEdit, then mark what changed: see Song.
class SongFragment : public SongFragmentContent {
public:
    enum Depth { root_depth, part_depth, line_depth, section_depth };

    SongFragment() = default;
    SongFragment(const SongFragment&) = delete;
    SongFragment& operator=(const SongFragment&) = delete;

    int start = 0; // in ticks of the song; follows from what lies before
    int length = 0;
    int End() const { return start + length; }

    // Only on the root: how its chords are led, see UpdateChordSummaries.
    ChordVoiceLeading voice_leading_mode = ChordVoiceLeading::not_set;

    // On a chord section: a new scale, tempo or time signature begins here. Song::ApplyPendingChanges sets
    // these.
    struct ChangeMark {
        bool is_set = false;
        const SongFragment* source = nullptr; // of the new value: see TempoSource

        explicit operator bool() const { return is_set; }
    };
    ChangeMark scale_changes;
    ChangeMark tempo_changes;
    ChangeMark signature_changes;

    // The tree

    SongFragment* Parent() const { return parent_; }
    int Depth() const { return depth_; }
    Song* GetSong() const { return song_; }
    const TList<SongFragment*>& Children() const { return children_; }

    // True when it never had children. A fragment that lost them all is no leaf: Song::ApplyPendingChanges
    // removes it.
    bool IsLeaf() const { return is_leaf_; }
    bool IsPlaceholder() const;

    SongFragment* AddChild(std::unique_ptr<SongFragment> child); // colours it, too
    SongFragment* InsertChild(
        std::unique_ptr<SongFragment> child, int index); // outside the list = at the end
    std::unique_ptr<SongFragment> RemoveChild(int index);
    void Clear(); // deletes the children

    // Divides a chord section at a tick counted from its start. Gives the new second half. Null, and no
    // change, for a tick that isn't inside, and for a fragment that can't be divided: one with children, a
    // placeholder, the root.
    SongFragment* SplitAt(int offset);

    // Names and colours

    void SetName(std::string_view new_name); // keeps the characters that fit into 127 bytes
    PString MakeUniqueChildName() const; // "Part 3", "Line 2", "B"; empty below chord sections
    bool HasChildNamed(std::string_view searched) const;
    PString GetPath() const; // "/Part 1/Line 2/B"

    enum class Recolor { uncolored, all };

    // Gives this fragment and those below it their automatic colours.
    void AssignColors(Recolor which);

    // Searching

    // The fragment of that depth that holds the tick, or the deepest one there is. Null outside this
    // fragment.
    SongFragment* FindAt(int tick, int depth = -1);
    const SongFragment* FindAt(int tick, int depth = -1) const;
    SongFragment* FindLeafAt(int tick) { return FindAt(tick); }

    // The selected chord sections, this fragment included.
    TList<SongFragment*> CollectSelected();

    enum class Placeholders { left_out, included };

    // The chord sections and what lies below them, down to that depth.
    TList<SongFragment*> CollectByDepth(int max_depth, Placeholders placeholders);
    void ClearSelection();

    // Calls back with this fragment, then with those below it, in order.
    template <typename Visit> void ForEach(Visit visit)
    {
        visit(*this);
        for (SongFragment* child : children_)
            child->ForEach(visit);
    }

    // What is in force here

    float GetTempo() const; // 120 while a host that gives the tempo has none
    TimeSignature GetTimeSignature() const; // always valid, but for numerators of the host up to 24
    Scale GetScale() const; // C major when none is set
    MyChord GetChord() const; // C major when none is set
    ChordNaming GetChordSpelling() const; // as_stored when none is set
    bool FollowsHostTempo() const;

    // The fragment that defines it: this one, or the nearest around it. Null when none does.
    const SongFragment* TempoSource() const;
    const SongFragment* SignatureSource() const;
    const SongFragment* ScaleSource() const;

    // Chords below this fragment: both change them in place

    // Applies voice leading to the chords, or takes it back, and remembers the mode.
    void UpdateChordSummaries(ChordVoiceLeading mode);

    // Turns scale degrees into notes of the scale that is in force at each chord.
    void ResolveChordsToScale();

private:
    friend class Song;

    template <typename Predicate> const SongFragment* FindUpwards(Predicate says_so) const;
    const SongFragment* ChordSource() const;
    void Adopt(SongFragment& child);
    void MakeLeaf();

    TObjectList<SongFragment*> children_;
    bool is_leaf_ = true;
    SongFragment* parent_ = nullptr;
    int depth_ = root_depth;
    Song* song_ = nullptr;
    float next_hue_ = 160; // of the next part of this root, in degrees
};
