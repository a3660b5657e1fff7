#pragma once

#include "phrase/notes/note_modes.h"

class PhraseNoteList;

// How RhythmOptions change the lengths of notes: not at all, up to the next note, to `length_amount`, times
// it, or plus it.
enum class LengthMode { keep, legato, fixed, scaled, added };

enum class RestMode {
    none,
    from, // the rest begins at its position; notes that sound in it are removed
    up_to, // the same, but it ends there
    from_trimming, // it begins there, and notes that sound into it are shortened
};

// How a generated rhythm is shaped before it gets its pitches. Stored as it stands here: a row of 32-bit
// words. A mode outside its list does nothing. Sixteenths are notes of 64 ticks.
struct RhythmOptions {
    int stored_word = 0; // means nothing to us, like stored_number

    LengthMode length_mode = LengthMode::keep;
    int lengths_may_overlap = 0; // notes may reach beyond the next start; not with legato
    float length_amount = 0.5f; // sixteenths, or a factor

    RestMode rest_mode = RestMode::none;
    int restart_after_rest = 1; // a trimmed note that reaches beyond the rest begins again there
    float rest_position = 0; // in sixteenths, like the next two
    float rest_length = 0;
    float rest_interval = 0; // from one rest to the next; below one sixteenth there is only one

    float stored_number = 0;

    int rotation_grid = 128; // in ticks
    float rotation = 0; // in percent of the phrase

    float beat_level = 0; // changes of levels, in percent: for notes on a beat,
    float offbeat_level = 0; // for those half way between two beats,
    float other_level = 0; // and for all others

    float humanize_position = 0; // in percent: see PhraseNoteList::Humanize
    float humanize_length = 0;
    float humanize_level = 0;

    Dotting dotted_pairs = Dotting::none;

    void Apply(PhraseNoteList& rhythm, int phrase_length) const;
};
