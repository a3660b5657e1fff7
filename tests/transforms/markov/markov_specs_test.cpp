#include "transforms/markov/markov_specs.h"

#include "transforms/markov/markov_settings.h"
#include "transforms/markov/markov_structure.h"

#include <gtest/gtest.h>

TEST(MarkovSpecs, OfferTheDefaults)
{
    const MarkovSettings defaults;
    auto chosen = [](const UIspec& spec, int value) { return spec.choices.at(value)->label; };
    EXPECT_EQ(chosen(markov_specs::scale_option, defaults.scale_option), "Find a suitable major/minor scale");
    EXPECT_EQ(
        chosen(markov_specs::chord_notes_option, defaults.chord_notes_option), "Adjust chord notes to scale");
    EXPECT_EQ(markov_specs::structure_text.choices[0]->value.text, defaults.structure_text);
    EXPECT_EQ(markov_specs::allowed_repetitions.choices.at(3)->value.integer, MarkovSettings::allow_abcab_c);
    EXPECT_EQ(markov_specs::note_range.maximum.integer, 127);
    EXPECT_EQ(markov_specs::expectedness.step.real, 0.1f);
    EXPECT_STREQ(markov_specs::expectedness.help_text, markov_specs::expectedness_slider.help_text);
}

TEST(MarkovSpecs, OfferFormulasThatAreUnderstood)
{
    const int part_counts[] = {0, 1, 1, 1, 4, 4, 1, 4};
    ASSERT_EQ(markov_specs::structure_text.choices.size(), std::size(part_counts));
    for (size_t i = 0; i < std::size(part_counts); i++) {
        const char* formula = markov_specs::structure_text.choices[i]->value.text;
        EXPECT_EQ(MarkovStructure::ParseStructure(formula).Count(), part_counts[i]) << formula;
    }
}
