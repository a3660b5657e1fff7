#pragma once

class PhraseNoteList;

// How a generated rhythm is shaped before it gets its pitches. Stored as it stands here: a row of 32-bit
// words. Sixteenths are notes of 64 ticks.
struct RhythmOptions {
    enum LengthMode { keep_lengths, legato, fixed_length, scaled_length, added_length };
    enum RestMode { no_rests, rest_from, rest_up_to, rest_from_trimming };

    int stored_word = 0; // means nothing to us, like stored_number

    int length_mode = keep_lengths;
    int lengths_may_overlap = 0; // the next note; not with legato
    float length_amount = 0.5f; // sixteenths, or a factor

    int rest_mode = no_rests; // the first two remove every note that they touch
    int restart_after_rest = 1; // a trimmed note that reaches beyond the rest begins again there
    float rest_position = 0; // in sixteenths, like the next two
    float rest_length = 0;
    float rest_interval = 0; // from one rest to the next; below one sixteenth there is only one

    float stored_number = 0;

    int rotation_grid = 128; // in ticks
    float rotation = 0; // in percent of the phrase

    float beat_level = 0; // changes of levels, in percent: on the beat,
    float offbeat_level = 0; // half way to the next one
    float other_level = 0;

    float humanize_position = 0; // in percent: see PhraseNoteList::Humanize
    float humanize_length = 0;
    float humanize_level = 0;

    int dotted_pairs = 0; // see PhraseNoteList::DotPairs

    void Apply(PhraseNoteList& rhythm, int phrase_length) const;
};
