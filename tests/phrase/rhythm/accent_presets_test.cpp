#include "phrase/controllers/midi_controllers.h"
#include "phrase/rhythm/accent_presets.h"

#include <gtest/gtest.h>

TEST(AccentPresets, AreFoundByName)
{
    EXPECT_EQ(std::size(accent_presets), 33u);
    const AccentPreset& preset = find_accent_preset("5 in 3/4");
    std::vector<int> positions;
    for (const AccentPreset::Accent& accent : preset.Accents())
        positions.push_back(accent.position);
    EXPECT_EQ(positions, (std::vector<int>{0, 153, 307, 460, 614}));
    EXPECT_EQ(find_accent_preset("1/4 and 1/8 and 1/16 accented in 4/4").Accents().size(), 16u);
    EXPECT_EQ(find_accent_preset("").name, "1/4");
}

TEST(AccentPresets, LieInsideTheirLength)
{
    for (const AccentPreset& preset : accent_presets) {
        std::span accents = preset.Accents();
        EXPECT_EQ(accents[0].position, 0) << preset.name;
        EXPECT_EQ(accents[0].level, 120) << preset.name;
        EXPECT_TRUE(std::ranges::is_sorted(accents, {}, &AccentPreset::Accent::position)) << preset.name;
        EXPECT_LT(accents.back().position, preset.length) << preset.name;
    }
}

TEST(MidiControllers, KnowWhichHaveAFineHalf)
{
    std::pair<int, int> cases[] = {{0, 32}, {31, 32}, {32, -128}, {63, -128}, {64, 0}, {70, 32}, {79, 32},
        {80, 0}, {97, 0}, {98, -128}, {127, -128}};
    for (auto [controller, flags] : cases)
        EXPECT_EQ(midi_cc_flags[controller], flags) << controller;
}
