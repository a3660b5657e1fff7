#include "tests/transforms/variations/varied_phrase.h"

namespace {

std::shared_ptr<PhraseInstance> notes_at(const std::vector<int>& starts, int position = 0)
{
    auto phrase = rendered_phrase("", position);
    for (int start : starts)
        phrase->events.Append(PhraseNoteEvent::MakeMiddleC(start, 9, 100));
    return phrase;
}

const VariationSettings without_randomness = {{"downrnd", 0}, {"onrnd", 0}, {"offrnd", 0}, {"eighthrnd", 0},
    {"sixteenthrnd", 0}, {"sixteenthvelo", 40}};

}

TEST(VelocityVariations, SetLevelsOnAPhraseAndFactorsOnATrack)
{
    const struct {
        const char* name;
        VariationSettings settings;
        std::vector<int> starts, levels;
    } cases[] = {
        {"Velocity", {{"velo", 30}}, {0, 256}, {30, 30}},
        {"Velocity", {{"velo", 200}}, {0}, {127}},
        {"Velocity Generator", {}, {0, 256, 640}, {63, 100, 126}},
        {"Velocity Generator", {{"function", 1}, {"p1", 0.25f}}, {128, 256, 512, 896}, {95, 127, 63, 31}},
        {"Velocity Generator", {{"function", 2}, {"p1", 0.25f}, {"p3", 0.5f}}, {0, 256, 512}, {63, 31, 127}},
        {"Velocity Generator", {{"function", 3}, {"p1", 0.5f}}, {255, 256, 512}, {127, 0, 127}},
        {"Velocity Generator", {{"p2", 0}, {"p4", 0.25f}}, {0}, {95}},
        {"Velocity Generator", {{"p2", 0}, {"linearity", -0.1f}}, {0}, {31}},
        {"Velocity Generator", {{"p2", 0}, {"linearity", 0.1f}}, {0}, {95}},
        {"Velocity Range", without_randomness, {0, 31, 32, 95, 96, 159, 160, 224, 479, 480, 512, 1000},
            {100, 100, 40, 40, 50, 50, 40, 60, 40, 80, 80, 100}},
        {"Accents 4ths/8ths/16ths", {{"accent1p4", 20}, {"accent1p8", 5}, {"accent1p16", -10}},
            {15, 16, 112, 113, 142, 143, 240, 241}, {120, 85, 85, 85, 85, 85, 85, 120}},
        {"Accents 4ths/8ths/16ths", {{"accent1p8", 40}}, {0, 112, 113, 142, 143}, {100, 60, 127, 127, 60}},
    };
    for (const auto& [name, settings, starts, levels] : cases) {
        SCOPED_TRACE(testing::Message() << name << " " << testing::PrintToString(settings));
        PhraseController variation = make_variation(name, settings);
        auto phrase = notes_at(starts);
        vary_phrase(variation, *phrase);
        EXPECT_EQ(levels_of(*phrase), levels);

        phrase = notes_at(starts);
        vary_track(variation, {phrase});
        EXPECT_EQ(levels_of(*phrase), std::vector(starts.size(), 100));
        for (size_t i = 0; i < starts.size(); i++)
            EXPECT_NEAR(phrase->events.events[i].velocity * 127, levels[i] + 0.5, 0.501) << i;
    }
}

TEST(VelocityGenerator, RampsOverThePhraseOrTheSongsPartAndDrawsThat)
{
    PhraseController variation = make_variation("Velocity Generator", {{"function", 4}});
    auto phrase = notes_at({0, 512, 1024}, 2048);
    vary_phrase(variation, *phrase);
    EXPECT_EQ(levels_of(*phrase), (std::vector{0, 63, 127}));
    const auto& graph = parameter_of(variation, "graf");
    ASSERT_EQ(graph.automation.Points().Count(), 33);
    EXPECT_EQ(graph.automation.GetValueAt(256), 0.25f);

    vary_track(variation, {phrase});
    EXPECT_EQ(phrase->events.events[2].velocity, 0.75f);
    EXPECT_EQ(graph.display_range[2], 16);
    EXPECT_EQ(graph.automation.Points().Count(), 33) << "nothing was changed";
}

TEST(VelocityRange, FindsTheBeatsOfEveryMetre)
{
    const struct {
        TimeSignature signature;
        std::vector<int> levels;
    } cases[] = {
        {{4, 8}, {100, 80, 100, 80, 100}}, {{4, 2}, {100, 60, 60, 60, 80}}, {{3, 4}, {100, 60, 60, 100, 60}}};
    for (const auto& [signature, levels] : cases) {
        controller_parameters context;
        context.time_signature = signature;
        PhraseController variation = make_variation("Velocity Range", without_randomness);
        auto phrase = notes_at({0, 256, 512, 768, 1024});
        vary_phrase(variation, *phrase, context);
        EXPECT_EQ(levels_of(*phrase), levels);
    }
}

TEST(VelocityRange, DrawsOnFromPhraseToPhrase)
{
    PhraseController variation = make_variation("Velocity Range");
    const RenderedPhrases phrases = {notes_at({0}), notes_at({0}, 1024)};
    vary_track(variation, phrases);
    rnd_context random;
    for (const auto& phrase : phrases)
        EXPECT_EQ(phrase->events.events[0].velocity, (100 + 27 * rnd_float(&random)) / 127);
}
