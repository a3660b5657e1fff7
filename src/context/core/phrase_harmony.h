#pragma once

#include "music/progressions/progression.h"
#include "phrase/notes/note_list.h"
#include "phrase/pitch/harmony_segment.h"
#include "phrase/pitch/pitch_reference.h"

#include <span>
#include <vector>

// The chords and the scale under a phrase, ready to express its notes by them. A note belongs to the chord in
// which it nominally begins.
class PhraseHarmony {
public:
    // The chords are fitted to the phrase: see fit_chords.
    PhraseHarmony(const ChordProgression& chords, const Scale& scale);

    // One for each chord that has a length, with its notes built. Never empty.
    std::span<const HarmonySegment> Segments() const { return segments_; }
    const HarmonySegment& SegmentAt(int tick) const;

    // These don't change how the notes sound. Degrees can then be moved by steps of the scale, and
    // chord-relative notes follow when they are made absolute in another harmony.
    void MakeNotesScaleDegrees(PhraseNoteList& notes) const;
    void MakeNotesChordRelative(PhraseNoteList& notes) const;

    // Makes every note a plain MIDI note. One that has left the keyboard comes back by whole octaves.
    void MakeNotesAbsolute(PhraseNoteList& notes) const;

    // Tells each note whether it is a tone of the chord, of the scale, or of neither.
    void ResolveNotes(PhraseNoteList& notes) const;

private:
    void ChangePitchKind(PhraseNoteList& notes, PitchKind kind) const;

    std::vector<HarmonySegment> segments_;
};

// Lays the chords end to end so that they cover a phrase of that length exactly. The scale's tonic chord
// takes the place of what is no chord, and of no chords at all.
void fit_chords(ChordProgression& chords, int length, const Scale& scale);

// Whether a phrase can be in this scale. One from a damaged state may hold any numbers.
bool is_sound_scale(const Scale& scale);
