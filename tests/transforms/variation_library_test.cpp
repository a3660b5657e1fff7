#include "transforms/variation_library.h"

#include "framework/buffer.h"
#include "phrase/controllers/phrase_controller.h"
#include "phrase/instance/phrase_instance.h"
#include "tests/phrase/stored_keys.h"
#include "transforms/transforms.h"
#include "transforms/variations/expression.h"

#include <gtest/gtest.h>

TEST(VariationLibrary, KeepsTheNamesAndKeysThatStoredPhrasesHold)
{
    std::string stored;
    VariationDB library;
    for (const DatabaseItem* item : library.Items()) {
        PhraseController variation;
        library.ResolvePreset(item->name, variation);
        const std::string keys = stored_keys(variation);
        stored += item->name.CStr() + (keys.empty() ? "" : ": " + keys) + "\n";
    }
    EXPECT_EQ(stored, R"(Accents 4ths/8ths/16ths: accent1p4 accent1p8 accent1p16
Add Chord Notes: numchnotes poly muteorig
Add Interval: interval poly muteorig
Adjust Note Lengths: notelengths
Adjust Note Lengths v2: notelengths parameter
Apply Melody: rhythm allnotes usemelacc removehigher mtranspose mexpr bgexpr
Apply Rhythm: rhythm joinnotes removebadnotes sustainnotes preserverh
Apply Shape: rhythm
Audio Gain: gain
Delay Notes: amount truncate
Double Note: selection parameter
Double Phrase
Expression: expression strong middle weak offbeat
Extract Notes: pass1 pass2 pass3 pass4
Extract Rhythm: setnote notenum
Humanize: amount len velo
Insert Connecting Notes: numnotes mode length
Insert Connection To Next Phrase: connectingnotes length
Join Notes: inhibit inhchrd tolerance
Limit Note Range: rangelow rangehi rangemode
Make Monophonic: sametime
MIDI Echo: delay sdelay numreps decay swing
Mirror Horizontally: preserve
Mirror Vertically
Permute Chord Notes: unused
Quantize: selection amount qccs
Re-rhythmize Phrase: count
Remove Note: selection parameter
Remove Short Notes: length removesh
Rests: start length restart
Rhythm Mapper: rhythm mapping opt
Rotate Notes: amount truncate snap
Show/Hide Non-Existent Chord Notes: showhide
Simplify Phrase: steps
Slice Phrase: count boundary nonoteslicing perm 4mula repeat rest
Spread Out Chord Notes: extension
Staccato-Legato: staccatolegato
Strumming: direction strumming deltavelo firstvelo restvelo
Swap Chord Notes: selection
Swing: division swing
Transpose: transpose octavexpose stepsxpose
Triple Phrase
Velocity: velo
Velocity Generator: function graf p1 p2 p3 p4 linearity rnd
Velocity Range: downvelo downrnd onvelo onrnd offvelo offrnd eighthvelo eighthrnd sixteenthvelo sixteenthrnd
)") << "Change no name and no key: stored phrases would lose the variation or the value. Add new ones here.";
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
