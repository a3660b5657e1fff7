#pragma once

class PhraseNoteList;

// The figures that a pianist's left hand plays in every bar, from one held note to broken chords.
constexpr int bass_figure_count = 18;

struct LeftHand {
    int octave; // of the bass, from the chord's; many figures also reach into the one below
    int level;
};

// Appends that figure for each bar of the list's length, not in order of start. The figures are laid out for
// 4/4: in a shorter bar their last notes begin in the next.
void add_bass_figure(PhraseNoteList& notes, int figure, int bar_length, LeftHand hand);
