#pragma once

// What a phrase editor is for, and how it looks.

// Which notes of a phrase instance an editor shows.
enum class PhraseEditorType {
    rendered, // as they are played
    editing, // the working notes. With a context, the mouse edits that context's phrase
    working, // the working notes, to look at
    definition, // those that the definition stores
    generator, // those that its generator keeps
};

constexpr bool shows_working_notes(PhraseEditorType type)
{
    return type == PhraseEditorType::editing || type == PhraseEditorType::working;
}

// The parts that an editor has, and how it uses its room. Any combination works.
struct PhraseEditorSwitches {
    bool border = false; // a pixel wide
    bool gap_before_notes = false;
    bool grid = false;
    bool play_cursor = false;

    bool keyboard = false;
    bool keyboard_stays = false; // while the notes scroll
    bool keyboard_takes_presses = false; // they scroll and zoom the rows

    bool fits_zoom = false; // the range always fills the width
    bool fits_rows = false; // the rows always fill the height
    bool centres_rows = false;

    bool one_lane = false; // all notes are bars in a single row
    bool bars_have_length = false; // else they only mark the starts
    bool rhythm_color = false; // for such bars of a definition or a generator

    bool greys_highlighted_notes = false;
    bool ignores_phrase_marks = false; // a phrase that is selected as a whole looks like any other
    bool is_sample = false; // its notes have a colour of their own, and take no presses
};

constexpr PhraseEditorSwitches main_editor_switches = {.border = true,
    .gap_before_notes = true,
    .grid = true,
    .play_cursor = true,
    .keyboard = true,
    .keyboard_stays = true,
    .keyboard_takes_presses = true,
    .fits_rows = true,
    .centres_rows = true,
    .greys_highlighted_notes = true};

constexpr PhraseEditorSwitches rhythm_preview_switches = {.border = true,
    .grid = true,
    .fits_zoom = true,
    .one_lane = true,
    .bars_have_length = true,
    .rhythm_color = true};

constexpr PhraseEditorSwitches shading_preview_switches = {.border = true,
    .grid = true,
    .fits_zoom = true,
    .fits_rows = true,
    .ignores_phrase_marks = true,
    .is_sample = true};

// How notes of one pitch that sound together share their row. The numbers are kept in the settings.
enum class OverlapMode {
    off = 0, // later notes cover earlier ones
    parallel = 1, // each has a band of its own
    stacked = 2, // each begins a little lower than the one under it
};

// What is written into notes. The numbers are those of ContextOptions::note_labels.
enum class NoteLabelMode {
    none = 0,
    pitch_reference = 1, // as the note stores its pitch
    note_name = 2,
    harmonic_role = 3, // which tone of the chord or the scale it is
};

struct NoteColorMode {
    bool by_harmony = false; // chord tones, scale notes and others differ; else all have one colour
    bool by_velocity = true;
};

// Which rows stand out from the ground.
struct RowShading {
    enum class ScaleRows { none, in_scale, out_of_scale };

    ScaleRows scale = ScaleRows::none; // any other replaces the next three
    bool black_keys = false;
    bool white_keys = false;
    bool lines_under_white_keys = false;
    bool chords = false;

    bool operator==(const RowShading&) const = default;
};

// What the keys say besides the name of each C.
struct KeyLabels {
    bool all_names = false;
    bool scale_degrees = false;

    bool operator==(const KeyLabels&) const = default;
};

// What the user chooses among the display options.
struct RollDisplay {
    NoteLabelMode note_labels = NoteLabelMode::none;
    KeyLabels key_labels = {};
    RowShading shading = {};

    bool operator==(const RollDisplay&) const = default;
};
