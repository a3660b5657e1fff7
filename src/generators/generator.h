#pragma once

// What the file of one generator needs. Such a file has a table of parameters with an enum of their indices,
// a core that works on plain values and a random generator, a short function that joins the two, and the
// `..._describe` function that the registry calls.
//
// A rhythm generator writes `instance.def.rhythm_notes`. Any other reads them and writes
// `instance.def.notes`.

#include "framework/arithmetic.h"
#include "generators/registry.h"
#include "phrase/controllers/parameter_rows.h"
#include "phrase/controllers/parameter_values.h"
#include "phrase/instance/phrase_instance.h"

#include <span>

// A row for tables of parameters: a number_parameter with a wide control.
constexpr ParameterRow wide_parameter(
    std::string_view key, std::string_view caption, float lowest, float highest, float value)
{
    return number_parameter(key, caption, lowest, highest, value).Flags(ParameterFlag::wide);
}

// The list to write, emptied and as long as PhraseController::LengthToFill says.
PhraseNoteList& begin_rhythm(
    const PhraseController& controller, PhraseInstance& instance, const controller_parameters& context);

// Appends a note without a pitch.
PhraseNoteEvent& add_onset(PhraseNoteList& rhythm, int start, int length = 0, uint8_t level = strong_accent);

// A copy of the rhythm's note with another pitch: its flags, its index and, from `pitch`, its three offsets.
PhraseNoteEvent note_on_onset(const PhraseNoteEvent& onset, uint32_t flags, int pitch_index);
PhraseNoteEvent note_on_onset(const PhraseNoteEvent& onset, const PhraseNoteEvent& pitch);

// `count` times `ticks`, kept between 0 and the length of the longest song.
int multiply_ticks(int count, int ticks);

// How many notes the chord at that tick of the song has: voiced ones, else intervals, else 3.
int chord_size(const controller_parameters& context, int position);

// The indices of the `count` largest weights, from the largest down; of equal ones the first comes first.
// Only weights above `floor` are taken, so there may be fewer.
TArray<int> largest_weights(std::span<const float> weights, int count, float floor);

// Draws an index below `count` by the rule of random_index_from_float.
int draw_index(int count, rnd_context& random);
