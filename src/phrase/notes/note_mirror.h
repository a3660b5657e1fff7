#pragma once

#include <climits>
#include <cstdint>

struct PhraseNoteEvent;

// Mirror images of single notes. The caller chooses the notes, and sorts them afterwards.

// Plays the note backwards within a span of its list. A drum hit that would land on the list's end begins at
// 0: the same moment, when the phrase loops.
void mirror_start(PhraseNoteEvent& event, int from, int to, int list_length);

// Turns pitches upside down, each kind within the range that its notes cover: first add all, then mirror
// each.
class PitchMirror {
public:
    void Add(const PhraseNoteEvent& event);
    void Mirror(PhraseNoteEvent& event) const;

private:
    struct Range {
        int smallest = INT_MAX;
        int largest = INT_MIN;

        void Add(int value);
        int8_t Mirror(int value) const { return static_cast<int8_t>(smallest + largest - value); }
    };

    Range indices_[3]; // of absolute notes, chord tones and scale degrees
    Range octaves_;
};
