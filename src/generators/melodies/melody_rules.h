#pragma once

// What the melody generators share: parameters, the rules for their first and last notes, and the harmony
// that they read.

#include "generators/melodies/melody_search.h"
#include "generators/pitched_notes.h"
#include "music/scales/scale.h"

// Parameters

constexpr ParameterRow melody_menu(std::string_view key, std::string_view caption, float value)
{
    return choice_parameter(key, caption, value).Kind(ControlKind::menu);
}

constexpr ParameterRow allowed_motion_parameter(std::string_view caption, float value)
{
    constexpr float all_intervals = 0x3FE3FE;
    return control_parameter("allowedmotion", caption, ControlKind::check_list, 0, all_intervals, value)
        .Flags(ParameterFlag::ends_row)
        .Help("Specify allowed intervals for steps and leaps");
}

constexpr ParameterRow first_note_parameter(std::string_view caption, float value)
{
    return melody_menu("firstnote", caption, value).Max(88).Help("Specify first note of the melody");
}

// Its third value tells stored ones from those that had three choices fewer.
constexpr ParameterRow last_note_parameter(std::string_view caption)
{
    return melody_menu("lastnote", caption, 3)
        .Max(88)
        .With(&ParameterRow::value3, 2)
        .Help("Specify last note of the melody");
}

constexpr ParameterRow after_leap_parameter(std::string_view caption)
{
    return melody_menu("afterleap", caption, 4).Help("Specify rule to execute after a leap.");
}

constexpr ParameterRow step_share_parameter(std::string_view caption)
{
    return control_parameter("stepleapprop", caption, ControlKind::proportion, 0, 100, 70)
        .Format("%.0f")
        .Ends("Steps: %.0f %%", "")
        .Middle("Leaps: %.0f %%")
        .Help("The proportion of steps to leaps. 50 % to 70 % is recommended.\n"
              "Other rules may override it.");
}

constexpr ParameterRow repetition_parameter(std::string_view caption)
{
    return number_parameter("repetition", caption, 0, 100, 10)
        .Format("%.1f %%")
        .Ends("0", "100%")
        .Help("The probability of repeating a note; 0 % means none.\n"
              "Only chord notes are repeated, and other rules may forbid it.");
}

constexpr ParameterRow note_range_parameter(std::string_view caption)
{
    return control_parameter("noterange", caption, ControlKind::range, 12, 96, 43)
        .With(&ParameterRow::value2, 65)
        .With(&ParameterRow::value3, 6)
        .Format("%s")
        .Ends("C0", "C7")
        .Help("Specify the melody note range");
}

constexpr ParameterRow expected_movement_parameter()
{
    return number_parameter("expectedmovemnt", "Movement", 0, 100, 0)
        .Format("%.1f %%")
        .Ends("Random", "Expected")
        .Help("The probability of expected movement: 7 rises to the root, 4 falls to the third, and so on.\n"
              "Other rules may make it impossible.");
}

// The indices of the parameters that MelodyRules are read from
struct RuleParameters {
    int allowed_motion;
    int after_leap;
    int step_share;
    int repetition;
    int note_range;
    int expected_movement;
};

MelodyRules read_melody_rules(const ParameterValues& values, const RuleParameters& indices);

// The ends of a range parameter as MIDI notes
struct NoteRange {
    int low;
    int high;
};
NoteRange read_note_range(const ParameterValues& values, int index);

// Harmony

// The scale at that tick of the song; C major in place of one without notes.
const Scale& melody_scale_at(const controller_parameters& context, int position);

// The chord with pitch classes in place of degrees of the scale, and its notes built.
MyChord resolved_chord(const MyChord& chord, const Scale& scale);

// Of its built notes: see pitch_class.h.
int chord_note_mask(const MyChord& chord);

// Ascending, from C
allowed_notes_info::PitchClasses pitch_classes_in(int mask);

// The nearest note of the scale, of two the upper one. A scale without notes leaves it as it is.
int snap_into_scale(int note, const Scale& scale);

// Moves a note by octaves into the range, and below the climax if the range has room for that.
int fit_into_range(int note, const MelodyRules& rules);

// The lowest voiced note; middle C without any.
int lowest_chord_note(const MyChord& chord);

// First and last notes

enum class FirstNote { chord_root, any_chord_note, any_scale_note, middle_of_range };
enum class LastNote {
    tonic,
    above_tonic,
    below_tonic,
    chord_root,
    any_chord_note,
    any_scale_note,
    middle_of_range,
};

int draw_first_note(
    FirstNote rule, const MyChord& chord, const Scale& scale, const MelodyRules& rules, rnd_context& random);

// The three rules around the tonic leave the octave open.
allowed_notes_info draw_last_onset(
    LastNote rule, const MyChord& chord, const Scale& scale, const MelodyRules& rules, rnd_context& random);

// Gives the notes what the search has picked, as pitches of that kind. Where it has found nothing they get no
// kind of pitch and the index -1.
void write_melody(PhraseInstance& instance, const TArray<allowed_notes_info>& onsets, PitchKind kind,
    const controller_parameters& context);
