#include "transforms/markov/markov_ranking.h"

#include "tests/transforms/markov/markov_phrases.h"

#include <gtest/gtest.h>

namespace {

const MarkovScale c_major({1, 0, 1, 0, 1, 1, 0, 1, 0, 1, 0, 1});

MarkovSequence notes_on(std::initializer_list<int> steps, int ticks = 256)
{
    MarkovSequence sequence;
    for (int step : steps)
        sequence.Add({.note = static_cast<int16_t>(step), .length = ticks, .step_time = ticks});
    return sequence;
}

MarkovRanking::Candidates best_by_scoring_all(const MarkovRanking& ranking, int candidate_count,
    const MarkovSequence& generated, const MarkovRanking::Avoided& avoided, int count)
{
    std::vector<MarkovRanking::IndexAndGoodness> all;
    for (int index = 0; index < candidate_count; index++)
        all.push_back({index, ranking.ScoreCandidate(index, generated, avoided)});
    std::ranges::stable_sort(all, std::greater(), &MarkovRanking::IndexAndGoodness::goodness);
    MarkovRanking::Candidates best;
    best.Assign(all | std::views::take(count));
    return best;
}

}

TEST(MarkovRanking, ScoresLikenessInRhythmAndMelody)
{
    const MarkovSequence learned = notes_on({7, 8, 9, 10, 11, 12});
    const MarkovRanking ranking(learned, c_major, {}, 0.25f);
    constexpr float same_rhythm = 1 + 0.75f * (0.9f + 0.7f + 0.5f);
    const struct {
        const char* name;
        MarkovSequence generated;
        float goodness;
    } cases[] = {
        {"the same", notes_on({7, 8, 9, 10, 11}), same_rhythm + 0.5f * 2.3f + 0.5f + 0.25f},
        {"an octave lower", notes_on({0, 1, 2, 3, 4}), same_rhythm + 0.5f * 2.3f + 0.5f},
        {"a step lower", notes_on({6, 7, 8, 9, 10}), same_rhythm + 0.5f * 2.3f},
        {"from above", notes_on({6, 7, 8, 11, 10}), same_rhythm},
        {"from above, then a leap", notes_on({6, 7, 12, 7, 10}), same_rhythm + 0.5f * 0.8f / 1.8f / 1.8f},
        {"an eighth slower", notes_on({10}, 288), 0.875f},
        {"a quarter slower", notes_on({10}, 320), 0},
    };
    for (const auto& [name, generated, goodness] : cases)
        EXPECT_NEAR(ranking.ScoreCandidate(4, generated, {}), goodness, 1e-5) << name;
}

TEST(MarkovRanking, PenalizesWhatLeavesTheRangeLeapsOrRepeats)
{
    MarkovSequence learned = notes_on({0, 1, 0, 8, 9});
    learned[4].chord_notes = {{.note = -3}, {.note = -9}, {.note = -12}};
    MarkovSettings settings{
        .scale_note_weight = 0, .note_range_low = 60, .note_range_high = 84, .structure_text = {}};
    const MarkovRanking ranking(learned, c_major, settings, 0);
    const struct {
        int candidate;
        int last_step;
        float penalty;
    } cases[] = {{0, 7, 0}, {1, 7, -6}, {0, 5, -1}, {0, 20, -1}, {0, 21, -6}, {1, 23, -1}, {2, 7, -100},
        {2, 20, -106}, {3, 13, -2}};
    for (const auto& [candidate, last_step, penalty] : cases)
        EXPECT_EQ(ranking.ScoreCandidate(candidate, notes_on({last_step}, 1), {}), penalty) << last_step;
    EXPECT_EQ(ranking.ScoreCandidate(0, notes_on({7}, 1), {3, 0}), -100);
}

TEST(MarkovRanking, FindsWhatScoringEveryPlaceFinds)
{
    PhraseDef loop = definition_of(200 * 128, "");
    for (int i = 0; i < 200; i++)
        loop.notes.events.Add({i * 128, 64}).SetPitch(note_absolute, i % 4 == 2 ? 38 : 42);

    std::mt19937 random(1);
    auto weight = [&] { return static_cast<float>(random() % 5) / 4; };
    for (const PhraseDef& source :
        {wandering_melody(300, Timing::quantized), wandering_melody(300, Timing::played), loop}) {
        for (int round = 0; round < 12; round++) {
            MarkovState chain;
            chain.random_state = {random(), random()};
            chain.rhythm_weight = round == 0 ? 1 : weight();
            chain.melody_weight = round == 0 ? 1 : weight();
            chain.scale_note_weight = round == 0 ? 1 : weight();
            chain.note_range_high = round % 4 == 3 ? chain.note_range_low : 72;
            chain.Learn(source);
            int candidate_count = chain.LearnedSequence().Count() - 1;
            MarkovRanking ranking(chain.LearnedSequence(), chain.LearnedScale(), chain, chain.melody_weight);

            MarkovSequence generated;
            MarkovRanking::Avoided avoided;
            for (const MarkovNote& note : generate_sequence(chain, 4096)) {
                generated.Add(note);
                int count = 1 + static_cast<int>(random() % 10);
                MarkovRanking::Candidates best = ranking.FindBest(generated, avoided, count);
                ASSERT_EQ(best, best_by_scoring_all(ranking, candidate_count, generated, avoided, count));
                avoided = {best[0].index, best[0].index + 4, best[0].index + 8};
            }
        }
    }
}
