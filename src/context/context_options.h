#pragma once

#include <cstdint>
#include <span>
#include <variant>

// All that the user can set besides the phrase itself. Each field has the width with which it is stored;
// switches are 0 or 1. Defaults and ranges stand in the table of context_options.cpp.
struct ContextOptions {
    ContextOptions();
    bool operator==(const ContextOptions&) const = default;

    // Voicing and chords
    int16_t lowest_chord_note;
    int16_t highest_chord_note;
    int16_t repeat_chord_notes; // neighbours in a voicing may be an octave apart
    int16_t voicing_distance; // at least so many semitones between neighbours
    float voicing_density;
    float voicing_range;
    int16_t progression_chords; // 0 = as many as now, 5 = five or more
    int16_t chords_to_form;

    // New rhythms
    int16_t rhythm_repetition; // in bars, 0 = none
    int16_t rhythm_lengths; // an AppliedLengths
    float rhythm_randomness;
    int32_t subdivision_mode; // 0 weighted, 1 random, 2 successive
    int32_t euclidean_offset;
    int16_t modern_division; // 0 = 1/32 up to 3 = 1/4
    int16_t modern_allowed_lengths; // bit k allows k + 1 divisions
    int16_t modern_event_length; // 1 random, 2 the longest, 3 to 10 = 1 to 8 divisions
    int16_t rests_order; // 0 keep the order of the notes, 1 swap neighbours, 2 swap any two
    int16_t rests_changes;
    int16_t rests_paired; // a note and the rest after it move together
    int16_t rhythm_source_skip; // events at its start

    // Moving notes in time
    int16_t displacement_direction; // 0 left, 1 right, 2 either
    int16_t displace_single_note; // else all that follows moves too
    int16_t displacement_count;
    int32_t displacement_offset; // in ticks, 0 = what fits
    float position_spread; // in ticks, either way
    int16_t position_target; // a NoteTimes for whole events; 16 more for each note by itself
    int16_t slice_count;
    int32_t slice_boundary; // in ticks
    int16_t slice_swaps;
    int16_t slice_notes; // a SliceNotes
    int32_t quantize_division; // a QuantizeGrid
    float quantize_amount;
    int32_t tolerance; // notes that begin within so many ticks count as together, or as on the grid

    // Accents
    int16_t accent_every;
    int16_t accent_counts_events; // else beats
    int16_t strong_level;
    int16_t weak_level;
    float velocity_spread;
    int16_t velocity_per_note; // else per event

    // Shape
    int16_t pitch_note_count; // 0 = all
    int16_t pitch_chromatic;
    int16_t pitch_offsets_up; // these two: bit k allows k + 1 steps
    int16_t pitch_offsets_down;
    float contour; // returns to 1 when anything else changes the phrase
    int16_t connecting_count;
    int16_t connecting_side; // a Connect
    int32_t connecting_length; // in ticks
    int16_t short_note_length; // in 1/32 notes

    // Editing and display
    int32_t snap; // in ticks, 1 = off
    int32_t grid; // in ticks, 0 = as the snap
    int16_t select_same_start;
    int16_t select_same_end;
    int16_t select_same_pitch;
    int32_t show_note_names; // these two: on the keyboard
    int32_t show_scale_degrees;
    int32_t row_shading; // 0 none, 1 black keys, 2 scale notes, 3 the others, 4 white keys
    int32_t note_labels; // 0 none, 2 the note's name
    int32_t shade_chord_notes;
    int32_t short_chord_names;

    // Files
    int16_t crop_dropped_files;
    int32_t dropped_bars; // at most so many are taken, 0 = all
    int32_t export_number; // of the next file

    // These have no effect, but stored states and settings keep them.
    float slice_repeat;
    float slice_silence;
    int32_t restore_scale;
    int32_t persist_name;
    int32_t auto_increment;
    int32_t apply_with_chords;
    int32_t apply_with_tempo;
    int32_t apply_with_scale;
    int32_t apply_as;
    int32_t first_explanation_displayed;
};

// Names one of them: &ContextOptions::snap.
using Option = std::variant<int16_t ContextOptions::*, int32_t ContextOptions::*, float ContextOptions::*>;

// A row of the table of options.
struct OptionRow {
    enum class Kept {
        nowhere,
        in_record, // the state of a project or a saved phrase, in the order of the table
        in_record_never_zero, // the same; 0 is stored and read as the default
        in_settings,
    };

    Option option;
    double initial;
    double lowest;
    double highest;
    Kept kept;
    const char* settings_key = nullptr;

    bool IsInRecord() const { return kept == Kept::in_record || kept == Kept::in_record_never_zero; }
    double Limit(double value) const; // into the range; the default for what is no number
};

std::span<const OptionRow> option_table();
const OptionRow& option_row(Option option);

double get_option(const ContextOptions& options, Option option);
void set_option(ContextOptions& options, Option option, double value); // limited, and cut to a whole number

// A copy in which every option is within its range: stored ones may be anything.
ContextOptions limit_options(const ContextOptions& options);
