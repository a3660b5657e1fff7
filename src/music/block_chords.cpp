#include "music/chord_strategies.h"

#include <algorithm>
#include <bit>

namespace {

// What is struck at one moment.
struct Onset {
    int start = 0;
    int pitch_classes = 0;
    int lowest_pitch = 0;

    bool IsSingleNote() const { return std::has_single_bit(static_cast<unsigned>(pitch_classes)); }
};

}

static std::vector<Onset> collect_onsets(std::span<const noteinfo> notes, int start, int end)
{
    static constexpr int together = 24; // ticks

    std::vector<Onset> onsets;
    for (const noteinfo& note : notes) {
        if (note.start < start - together || note.start >= end)
            continue;
        if (onsets.empty() || note.start > onsets.back().start + together)
            onsets.push_back({note.start, 0, note.pitch});
        Onset& onset = onsets.back();
        onset.pitch_classes |= pitch_class_bit(note.pitch);
        onset.lowest_pitch = std::min(onset.lowest_pitch, note.pitch);
    }
    return onsets;
}

// A single note below the chord that follows it is the bass of that chord if they fit: oom-pah.
static void join_basses(std::vector<Onset>& onsets, const ChordFinder& finder)
{
    std::vector<Onset> joined;
    for (const Onset& onset : onsets) {
        if (!joined.empty() && joined.back().IsSingleNote() && !onset.IsSingleNote()
            && joined.back().lowest_pitch < onset.lowest_pitch) {
            int pitch_classes = joined.back().pitch_classes | onset.pitch_classes;
            if (finder.FindExact(pitch_classes, joined.back().lowest_pitch)) {
                joined.back().pitch_classes = pitch_classes;
                continue;
            }
        }
        joined.push_back(onset);
    }
    onsets = std::move(joined);
}

static int round_to_grid(int ticks)
{
    static constexpr int grid = 64;
    return (ticks + grid / 2) & -grid;
}

// Whether the onset is a single note of the chord before it.
static bool continues(ChordMatch chord, const Onset& onset)
{
    return onset.IsSingleNote() && chord && (chord.Mask() & onset.pitch_classes);
}

std::vector<DetectedChord> detect_block_chords(
    const SoundingNotes& notes, ChordFinder& finder, int start, int end)
{
    std::vector<Onset> onsets = collect_onsets(notes.Notes(), start, end);
    join_basses(onsets, finder);
    std::vector<DetectedChord> chords;
    for (size_t i = 0; i < onsets.size(); i++) {
        bool is_last = i + 1 == onsets.size();
        int position = chords.empty() ? round_to_grid(start) : chords.back().position + chords.back().length;
        int length = round_to_grid(is_last ? end : onsets[i + 1].start) - position;
        if (length == 0 && !is_last)
            continue; // a short pickup
        ChordMatch before = chords.empty() ? ChordMatch() : chords.back().chord;
        ChordMatch chord = continues(before, onsets[i])
            ? before
            : finder.Complete(onsets[i].pitch_classes, onsets[i].lowest_pitch);
        if (!chords.empty() && chord == before)
            chords.back().length += length;
        else
            chords.push_back({position, length, chord});
    }
    return chords;
}
