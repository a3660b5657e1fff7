#pragma once

class ChordProgression;
class SongFragment;

enum class ChordLengths {
    own, // the chords keep their lengths; when the first one has none, they share the beats
    share_beats, // they share the beats of the length, whatever their own lengths are
};

// Lengths that assign_progression_to_phrase takes beside a number of ticks
constexpr int length_of_fragment = 0;
constexpr int keep_sections = -1; // the fragment's sections stay as they are and only get the chords

// Lays the chords of a progression over a stretch of a song, one section for each.
void assign_progression_to_phrase(
    const ChordProgression& progression, SongFragment& fragment, int length, ChordLengths chord_lengths);
