#include "phrase/rhythm/rhythm_fitting.h"

#include "tests/generators/generated_phrase.h"

#include <gtest/gtest.h>

TEST(RhythmFitting, GivesTheRealGeneratorsTheWantedNumberOfNotes)
{
    constexpr struct {
        const char* generator;
        int counts[3];
    } cases[] = {
        {"Rhythm Lab", {1, 7, 16}},
        {"Schillinger's Interference", {4, 11, 21}},
        {"Subdivision", {1, 7, 40}},
        {"Polyrhythm", {2, 8, 14}},
        {"Generic Rhythm", {1, 7, 40}},
        {"Probabilistic Rhythm", {1, 7, 20}},
        {"Euclidean Rhythm", {1, 7, 20}},
        {"Smooth Rhythm", {2, 7, 20}},
        {"Simple Divisions", {2, 8, 32}},
        {"Toggle Divisions", {2, 8, 16}},
    };
    BuiltInGenerators generators;
    for (const auto& [generator, counts] : cases) {
        for (int count : counts) {
            GeneratedPhrase phrase(generator);
            fit_rhythm_note_count(phrase.Length(2048).Generator(), 2048, count);
            EXPECT_EQ(phrase.Generate().events.Count(), count) << generator;
        }
    }
}
