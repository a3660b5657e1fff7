#pragma once

class ChordProgression;
class SongFragment;

// Lays the chords of a progression over a stretch of a song, one section for each.
//
// They keep their own lengths when the first one has any, unless those are to be ignored. Else they share the
// beats of the length: of the fragment's own one, when it is 0. With a negative length the fragment keeps its
// sections, and these only get the chords.
void assign_progression_to_phrase(
    const ChordProgression& progression, SongFragment& fragment, int length, bool ignore_lengths);
