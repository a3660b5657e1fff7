#include "transforms/variation_library.h"

#include "framework/buffer.h"
#include "phrase/controllers/phrase_controller.h"
#include "phrase/instance/phrase_instance.h"
#include "transforms/transforms.h"
#include "transforms/variations/expression.h"

#include <gtest/gtest.h>

TEST(VariationLibrary, KeepsTheNamesByWhichStoredPhrasesFindVariations)
{
    std::string names;
    VariationDB library;
    for (int i = 0; i < library.Items().Count(); i++)
        names += library.Items()[i]->name.CStr() + std::string("\n");
    EXPECT_EQ(names, R"(Accents 4ths/8ths/16ths
Add Chord Notes
Add Interval
Adjust Note Lengths
Adjust Note Lengths v2
Apply Melody
Apply Rhythm
Apply Shape
Audio Gain
Delay Notes
Double Note
Double Phrase
Expression
Extract Notes
Extract Rhythm
Humanize
Insert Connecting Notes
Insert Connection To Next Phrase
Join Notes
Limit Note Range
Make Monophonic
MIDI Echo
Mirror Horizontally
Mirror Vertically
Permute Chord Notes
Quantize
Re-rhythmize Phrase
Remove Note
Remove Short Notes
Rests
Rhythm Mapper
Rotate Notes
Show/Hide Non-Existent Chord Notes
Simplify Phrase
Slice Phrase
Spread Out Chord Notes
Staccato-Legato
Strumming
Swap Chord Notes
Swing
Transpose
Triple Phrase
Velocity
Velocity Generator
Velocity Range
)") << "Add a new one here; never change one.";
}

TEST(VariationLibrary, FindsVariationsByTheirExactNames)
{
    VariationDB library;
    struct {
        const char* name;
        const char* found;
    } cases[] = {
        {"Expression", "Expression"},
        {"Audio Gain", "Audio Gain"},
        {"Adjust Note Lengths", "Adjust Note Lengths"},
        {"Drum Accents 8ths&16ths", "Accents 4ths/8ths/16ths"},
        {"expression", nullptr},
        {"drum accents 8ths&16ths", nullptr},
        {"Expressio", nullptr},
        {"", nullptr},
    };
    for (const auto& [name, found] : cases) {
        PhraseController controller;
        EXPECT_EQ(library.ResolvePreset(name, controller), found ? 0 : -1) << name;
        EXPECT_EQ(controller.name, found ? found : "") << name;
    }
}

TEST(VariationLibrary, ListsVariationsByName)
{
    VariationDB library;
    for (int i = 1; i < library.Items().Count(); i++)
        EXPECT_LT(strcmp_nocase(library.Items()[i - 1]->name.CStr(), library.Items()[i]->name.CStr()), 0);
}

TEST(VariationLibrary, StoredPhrasesFindTheirVariations)
{
    PhraseInstance instance;
    auto expression = std::make_unique<PhraseController>();
    expression_variation_describe(*expression);
    expression->SetParameterValue(35, "strong");
    instance.controllers.Add(std::move(expression));
    PBuffer stored;
    instance.Write(stored);

    {
        Transforms transforms;
        PhraseInstance read;
        stored.SetPosition(0);
        ASSERT_EQ(read.Read(stored), 0);
        ASSERT_EQ(read.controllers.Count(), 1);
        EXPECT_EQ(read.controllers[0]->GetParameterValue(1, 0), 35);
        EXPECT_TRUE(read.controllers[0]->IsActive());
        EXPECT_EQ(variation_library->Items()[0]->name, "Accents 4ths/8ths/16ths");
    }
    PhraseInstance read;
    stored.SetPosition(0);
    EXPECT_EQ(read.Read(stored), -1) << "reading without the variation would lose it";
    EXPECT_EQ(variation_library, nullptr);
}
