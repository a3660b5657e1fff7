#include "transforms/markov/markov_state.h"

MarkovState::MarkovState()
{
    random_state.SeedFromTime();
    Reset();
}

void MarkovState::Reset()
{
    progress_ = {.structure = MarkovStructure(structure_text)};
    origin_.first_choice = -1;

    // In the upper half of its range the weight of the scale degree also favours the very same note.
    same_note_weight_ = markov_fraction(2 * scale_note_weight - 1);
}

int16_t MarkovState::FindNearestAllowedNote(int note, int8_t& alteration) const
{
    std::optional<int> nearest = scale_.NearestNote(note, MarkovScale::Neighbour::above, 1);
    alteration = static_cast<int8_t>(note - nearest.value_or(note));
    return nearest ? scale_.NoteToStep(*nearest) : 0;
}
