#pragma once

#include "phrase/controllers/parameter_rows.h"
#include "phrase/controllers/parameter_values.h"
#include "phrase/controllers/phrase_controller.h"
#include "phrase/instance/phrase_instance.h"

#include <memory>
#include <span>
#include <vector>

// What variations are written with. A variation changes the notes that a phrase has rendered, locked ones
// too, and leaves them in order of start.
//
// Its `process` works on one phrase. The pitches are resolved before, and again afterwards, which sets `note`
// anew and every velocity factor to 1. A track runs the `process_range` of its `track_wide` variations when
// all of that is done: there `note` and `velocity` are what sounds.

enum class VariationMode { phrase, track }; // `process` or `process_range`

// Bits of a variation's flags beside those that phrases know. They sort the variations for whoever offers
// them.
constexpr uint32_t variation_of_every_track = 0x4;
constexpr uint32_t variation_of_audio = 0x10;
constexpr uint32_t variation_limits_pitches = 0x20;
constexpr uint32_t variation_changes_voices = 0x40; // adds some, or joins their notes
constexpr uint32_t variation_keeps_rhythm = 0x400000; // and the pitches

// Rows for tables of parameters: those of parameter_rows.h, which the user may automate.

constexpr ParameterRow variation_number(
    std::string_view key, std::string_view caption, float lowest, float highest, float value)
{
    return number_parameter(key, caption, lowest, highest, value).Flags(ParameterFlag::shown_automated);
}

constexpr int variation_layout = 48; // the `seed_word` of most sliders, and of some menus and switches

constexpr ParameterRow variation_slider(
    std::string_view key, std::string_view caption, float lowest, float highest, float value)
{
    return variation_number(key, caption, lowest, highest, value)
        .Display(DisplayCode::level)
        .SeedWord(variation_layout);
}

// A menu of the choices behind the caption.
constexpr ParameterRow variation_list(std::string_view key, std::string_view caption, float value)
{
    return choice_parameter(key, caption, value)
        .Kind(ControlKind::menu)
        .Flags(ParameterFlag::shown_automated);
}

// The same, with a value that is displayed as a number.
constexpr ParameterRow variation_choice(std::string_view key, std::string_view caption, float value)
{
    return variation_list(key, caption, value).Display(DisplayCode::number).Format("%.0f");
}

constexpr ParameterRow variation_switch(std::string_view key, std::string_view caption, bool is_on)
{
    return switch_parameter(key, caption, is_on)
        .Flags(ParameterFlag::shown_automated)
        .Display(DisplayCode::number)
        .Format("%.0f");
}

// Variations of a whole track

// What a variation asks of its track, in ticks of the song. This one is no track: it has no curves and no
// boundaries.
class VariationTrack {
public:
    virtual ~VariationTrack() = default;

    // The track's own curves follow notes that moved, or take their own points back.
    virtual void MoveCurves(const TArray<CurveAnchor>& moves) { }
    virtual void RestoreCurves() { }

    virtual bool LineStartsAt(int tick) const { return false; }
    virtual bool SectionStartsAt(int tick) const { return false; } // a chord section
    virtual int PartLengthAt(int tick) const { return 4 * ticks_per_whole; }
};

extern VariationTrack no_variation_track;

// What a variation of a whole track works on: the phrases that the track has just rendered, in a part of the
// song.
struct VariationRange {
    std::span<const std::shared_ptr<PhraseInstance>> instances; // all of the track, in order of position
    int start = 0; // in ticks of the song
    int end = 0;
    VariationTrack* track = &no_variation_track; // never null

    // Whether the variation is to change this phrase: it reaches into the range, if only with notes played
    // early, and has not been varied since it was rendered.
    bool Holds(PhraseInstance& instance) const;

    std::vector<PhraseInstance*> Phrases() const; // those that it holds
};

// For `process_range` of variations that change every phrase by itself: does what `process` does with one.
template <PhraseController::Process process>
void process_each_phrase(
    PhraseController& controller, VariationRange& range, const controller_parameters& context)
{
    for (PhraseInstance* instance : range.Phrases())
        process(controller, *instance, context);
}

// Times and velocities

// The whole part of a time that was computed from parameters, and no more than the longest song either way.
int to_ticks(float ticks);

// Gives the note a length that was computed. Where that is below 1, it keeps its own.
void set_computed_length(PhraseNoteEvent& event, int ticks);

// The tick of the song at which the bar around this one begins. Without a valid signature it is the first
// bar.
int bar_start_at(const controller_parameters& context, int tick);

// Has the note played with a MIDI velocity, which is limited to 0 to 127. On a phrase that is the note's
// level; on a track, where levels have been turned into velocity factors already, it is the factor.
void write_velocity(PhraseNoteEvent& event, float velocity, VariationMode mode);
